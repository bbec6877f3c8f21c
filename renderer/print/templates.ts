import type { BuiltTemplate } from '../../shared/print/templates';
import type { Template } from './router';
import { GradebookPrint, GradeSummary } from './templates/gradebook';
import { RecoveryCard } from './templates/recovery-card';

/** Every document and how it is drawn. Each has to survive an empty payload and empty params. */
const ALL: Record<BuiltTemplate, Template> = {
  'recovery-card': RecoveryCard,
  'gradebook-print': GradebookPrint,
  'grade-summary': GradeSummary,
};

export const TEMPLATES: ReadonlyMap<string, Template> = new Map(Object.entries(ALL));
