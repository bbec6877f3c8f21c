import { type Builders, type DocumentParams, type DocumentWatch, printRecorder } from '../print';
import { requireDb } from '../state';
import { pulloutSubData, pulloutTeacherData } from './pages';
import { PULLOUT_SUB_WATCH, PULLOUT_TEACHER_WATCH } from './watch';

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
