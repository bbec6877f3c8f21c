import { TemplateRegistry } from '../../shared/export/registry';

/** Every document that can be printed or saved. What is not listed here cannot be rendered. */
const CATALOGUE = [
  ['recovery-card', 'M0', 'teacher', 'Recovery card'],
  ['gradebook-print', 'M3', 'teacher', 'Class grade summary'],
  ['grade-summary', 'M3', 'teacher', 'Student grade detail'],
  ['attendance-letter', 'M2', 'family', 'Attendance letter'],
  ['attendance-summary', 'M2', 'family', 'Attendance summary'],
  ['incident-report', 'M4', 'records', 'Incident report'],
  ['behavior-summary', 'M4', 'records', 'Behavior summary'],
  ['job-board', 'M7', 'classroom-public', 'Job board'],
  ['group-print', 'M7', 'classroom-public', 'Groups'],
  ['rotation-print', 'M7', 'classroom-public', 'Job rotation'],
  ['seating-wall', 'M6', 'classroom-public', 'Seating chart (wall)'],
  ['seating-sub', 'M6', 'sub', 'Seating chart (substitute)'],
  ['lost-time-summary', 'M18', 'admin', 'Lost instructional time'],
  ['emergency-sheet', 'M8', 'staff', 'Emergency sheet'],
  ['emergency-roster', 'M8', 'staff', 'Emergency roster'],
  ['conference-prep', 'M9', 'teacher', 'Conference prep sheet'],
  ['conference-prep-support-addendum', 'M9', 'teacher', 'Conference prep — support detail'],
  ['conference-slip', 'M9', 'family', 'Conference slip'],
  ['conference-signup', 'M9', 'family', 'Conference sign-up sheet'],
  ['conference-day-schedule', 'M9', 'teacher', 'Conference day schedule'],
  ['form-reminder', 'M10', 'family', 'Form reminder slip'],
  ['form-outstanding', 'M10', 'teacher', 'Forms still outstanding'],
  ['support-card', 'M11', 'teacher', 'Support card (secured binder)'],
  ['pullout-teacher', 'M12', 'teacher', 'Pull-outs today (teacher)'],
  ['pullout-sub', 'M12', 'sub', 'Pull-outs today (substitute)'],
  ['sub-packet-cover', 'M14', 'sub', 'Sub packet — cover'],
  ['sub-packet-schedule', 'M14', 'sub', 'Sub packet — the day'],
  ['sub-packet-classlist', 'M14', 'sub', 'Sub packet — class list'],
  ['sub-packet-safety', 'M14', 'sub', 'Sub packet — health & safety'],
  ['sub-packet-procedures', 'M14', 'sub', 'Sub packet — how the room runs'],
  ['sub-packet-plan', 'M14', 'sub', 'Sub packet — today’s plan'],
  ['sub-packet-jobs', 'M14', 'classroom-public', 'Sub packet — class jobs'],
  ['sub-packet-attendance-grid', 'M14', 'sub', 'Sub packet — attendance grid'],
  ['sub-return-sheet', 'M14', 'sub', 'Sub return sheet'],
  ['emergency-kit', 'M14', 'staff', 'Emergency kit'],
  ['report-card', 'M15', 'family', 'Report card'],
  ['progress-report', 'M15', 'family', 'Progress report'],
  ['student-one-pager', 'M15', 'teacher', 'Student one-pager (internal)'],
  ['certificate', 'M15', 'family', 'Certificate'],
  ['roster-merge-nametag', 'M15', 'classroom-public', 'Name tags'],
  ['roster-merge-deskplate', 'M15', 'classroom-public', 'Desk plates'],
  ['roster-merge-label', 'M15', 'teacher', 'Labels'],
  ['roster-merge-checklist', 'M15', 'teacher', 'Checklist grid'],
  ['roster-merge-birthday', 'M15', 'classroom-public', 'Birthday list'],
  ['money-collection', 'M19', 'teacher', 'Collection status'],
  ['deposit-record', 'M19', 'office', 'Deposit record'],
  ['pd-log', 'M19', 'teacher', 'Professional development log'],
] as const;

export const registry = new TemplateRegistry();

for (const [templateId, owningModule, audience, title] of CATALOGUE) {
  registry.register({ templateId, owningModule, audience, route: `/print/${templateId}`, title });
}
