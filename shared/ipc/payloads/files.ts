import { MAX_BYTES } from '../../files/active-content';
import {
  all,
  filledText,
  flag,
  id,
  isObject,
  list,
  noPayload,
  nullable,
  object,
  oneOf,
  only,
  optional,
  payload,
  type Rule,
  shortText,
  smallCount,
  text,
} from '../rules';

const students = object('$ must be an object', {
  kind: oneOf(['student']),
  studentIds: list(shortText(64, 'each student id must be a short string'), {
    empty: 'choose at least one student to file this under',
    most: 50,
    tooMany: 'too many students named in one attach',
  }),
});
const section = object('$ must be an object', { kind: oneOf(['section']), sectionId: id });
const year = object('$ must be an object', { kind: oneOf(['year']), yearId: id });

export type AttachScope =
  | { kind: 'student'; studentIds: string[] }
  | { kind: 'section'; sectionId: string }
  | { kind: 'year'; yearId: string };

/** What a file is filed under. This can be several students, because one court order can be about two siblings. */
const scope: Rule<AttachScope> = (value, field, siblings) => {
  if (!isObject(value)) return `"${field}" must be an object`;
  if (value.kind === 'student') return students(value, field, siblings);
  if (value.kind === 'section') return section(value, field, siblings);
  if (value.kind === 'year') return year(value, field, siblings);
  return '"scope.kind" must be student, section or year';
};

const tags = optional(
  list(shortText(60, 'each tag must be a short string'), { most: 30, tooMany: 'too many tags' }),
);

/**
 * The file is sent as raw bytes, and only its length is checked. As text it would be a third longer, and the check would
 * take longer than storing it.
 */
const bytes = all(
  only<Uint8Array>((value) => value instanceof Uint8Array, '$ must be a byte array'),
  only((value) => (value as Uint8Array).byteLength <= MAX_BYTES, 'that file is over the 200 MB limit'),
);

export const filesPayloads = {
  'files:choose': payload({ scope, tags, note: nullable(text(1000)) }),
  'files:attach': payload({
    scope,
    name: filledText(400, 'a file needs a name'),
    mime: optional(text(200)),
    bytes,
    tags,
    note: nullable(text(1000)),
  }),
  'files:for-student': payload({ studentId: id }),
  'files:search': payload({
    text: optional(text(200)),
    studentId: optional(id),
    sectionId: optional(id),
    yearId: optional(id),
    tag: optional(text(60)),
    source: optional(oneOf(['uploaded', 'generated'], '$ must be uploaded or generated')),
    orphansOnly: optional(flag),
    limit: optional(smallCount),
  }),
  'files:tags': noPayload,
  'files:set-tags': payload({ attachmentId: id, tags }),
  'files:add-student': payload({ attachmentId: id, studentId: id }),
  'files:remove-student': payload({ attachmentId: id, studentId: id }),
  'files:void': payload({ attachmentId: id, reason: filledText(500, 'removing a file needs a reason') }),
  'files:destroy': payload({
    attachmentId: id,
    reason: filledText(500, 'destroying a file needs a reason'),
  }),
  'files:removed': noPayload,
  'files:open': payload({ attachmentId: id, confirmed: optional(flag), noteShown: optional(flag) }),
  'files:preview': payload({ attachmentId: id }),
};
