import type { ComponentType } from 'react';
import type { BuiltTemplate, Printed } from '#shared/print/templates';
import type { Template } from './router';
import { GradebookPrint, GradeSummary } from './templates/gradebook';
import { PulloutSub, PulloutTeacher } from './templates/pullout';
import { RecoveryCard } from './templates/recovery-card';
import { SupportCards } from './templates/support';

/** Every document and how it is drawn. */
const ALL: { [T in BuiltTemplate]: ComponentType<Printed<T>> } = {
  'recovery-card': RecoveryCard,
  'gradebook-print': GradebookPrint,
  'grade-summary': GradeSummary,
  'support-card': SupportCards,
  'pullout-teacher': PulloutTeacher,
  'pullout-sub': PulloutSub,
};

/** By the id that arrives with the data, which the builder of the same document made. */
export const TEMPLATES: ReadonlyMap<string, Template> = new Map(Object.entries(ALL) as [string, Template][]);
