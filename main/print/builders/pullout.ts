import { type DocumentWatch, printRecorder } from '../../documents/print-log';
import { pulloutSubData, pulloutTeacherData } from '../../pullout/pages';
import { PULLOUT_SUB_WATCH, PULLOUT_TEACHER_WATCH } from '../../pullout/watch';
import { requireDb } from '../../state';
import type { Builders, DocumentParams } from '../document';

const recorded =
  <Page>(build: (...args: Parameters<typeof pulloutSubData>) => Page, watch: DocumentWatch) =>
  ({ yearId = '', sectionId = '', asOf }: DocumentParams) => ({
    ...build(requireDb(), yearId, { date: asOf, sectionId }),
    ...printRecorder(requireDb(), watch, { kind: 'section', id: sectionId, yearId, asOf }),
  });

export const pulloutDocuments = {
  'pullout-teacher': recorded(pulloutTeacherData, PULLOUT_TEACHER_WATCH),
  'pullout-sub': recorded(pulloutSubData, PULLOUT_SUB_WATCH),
} satisfies Partial<Builders>;
