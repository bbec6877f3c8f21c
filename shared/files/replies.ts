import type { ContentClass, OpenDecision } from './active-content';

export type FileSource = 'uploaded' | 'generated';

/** A child, a class or a school year that a file is filed under. */
export interface FiledUnder {
  scope: 'student' | 'section' | 'year';
  id: string;
  name: string;
}

export interface AttachmentLink {
  scope: FiledUnder['scope'];
  studentId: string | null;
  sectionId: string | null;
  yearId: string | null;
}

/** A filed document. Its name, type and size are read from its encrypted container. */
export interface Attachment {
  id: string;
  blobId: string;
  source: FileSource;
  /** The template of a document that Orvane itself produced. Null for an uploaded file. */
  templateId: string | null;
  note: string | null;
  createdAt: string;
  name: string;
  mime: string;
  byteSize: number;
  contentClass: ContentClass;
  previewable: boolean;
  tags: string[];
  links: AttachmentLink[];
  /** If the file is filed under several children, all of them, with the names by which they are called. Otherwise empty. */
  sharedWith: { studentId: string; name: string }[];
  /** One for each entry of `links`, in the same order. */
  filedUnder: FiledUnder[];
  /** False if the file's container is missing on this computer. */
  bytesPresent: boolean;
}

export interface RemovedAttachment
  extends Pick<Attachment, 'id' | 'name' | 'source' | 'createdAt' | 'filedUnder' | 'bytesPresent'> {
  removedAt: string;
  removeReason: string;
  destroyed: { at: string; reason: string } | null;
}

export interface TagCount {
  tag: string;
  count: number;
}

export interface DestroyOutcome {
  name: string;
  destroyedAt: string;
  /** False if the container was missing already. */
  wasPresent: boolean;
  /** If the file was filed under several children, their names. Otherwise empty. */
  alsoRemovedFrom: string[];
}

export interface OpenPreparation extends OpenDecision {
  /** The path of the decrypted copy that the viewer opens. */
  path?: string;
  /** Tells the teacher what happens to that copy. Absent if she has read it before. */
  cacheNote?: string;
}

export interface OpenResult extends OpenPreparation {
  opened?: true;
}

export interface FilePreview {
  mime: string;
  dataUri: string;
}

export interface FilesReplies {
  'files:choose': { attachments: Attachment[] };
  'files:attach': { attachment: Attachment };
  'files:for-student': { attachments: Attachment[] };
  /** `count` is how many files match, even if `limit` asked for fewer. */
  'files:search': { attachments: Attachment[]; count: number };
  'files:tags': { tags: TagCount[] };
  'files:set-tags': { attachment: Attachment | null };
  'files:add-student': { attachment: Attachment | null };
  'files:remove-student': { ok: true };
  'files:void': { ok: true };
  'files:destroy': DestroyOutcome;
  'files:removed': { attachments: RemovedAttachment[] };
  'files:open': OpenResult;
  'files:preview': FilePreview;
}
