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

/** A filed document. Its name, type and size come out of its encrypted container. */
export interface Attachment {
  id: string;
  blobId: string;
  source: FileSource;
  /** What printed it, for a document of the program's own. */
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
  /** All its children by the names they go by, when there are several; otherwise nobody. */
  sharedWith: { studentId: string; name: string }[];
  /** One for each link, in the same order. */
  filedUnder: FiledUnder[];
  /** The container is on this computer. */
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
  /** False when the container was missing already. */
  wasPresent: boolean;
  /** The children whose lists it left, when there are several. */
  alsoRemovedFrom: string[];
}

export interface OpenPreparation extends OpenDecision {
  /** The decrypted copy for the viewer. */
  path?: string;
  /** What becomes of that copy, said once. */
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
  /** `count` says how many there are, also when fewer were asked for. */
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
