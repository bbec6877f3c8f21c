import type { TemplateId } from '#shared/print/templates';
import { buildPrintPayload } from '../main/papers';
import type { DocumentParams } from '../main/print/document';
import { requireDb } from '../main/state';
import { kitPrintRecorder } from '../main/subfolder/kit-prints';
import type { Sample } from './sample';

/** Records papers as printed for others: emergency rosters, kits for substitutes, support cards and conference slips. */
export function print({ ask, at, classes, days, today, year }: Sample): void {
  const printed = (templateId: TemplateId, params: DocumentParams) =>
    buildPrintPayload(templateId, { yearId: year.id, ...params }).whenPrinted?.();
  for (const { id: sectionId, children } of classes) {
    at(days[5] ?? today, '15:40', () => printed('emergency-roster', { sectionId }));
    at(today, '08:35', () =>
      kitPrintRecorder(requireDb(), { sectionId, yearId: year.id, targetDate: today })(true),
    );
    const withPlan = ask('support:caseload', { yearId: year.id }).caseload.find(({ studentId }) =>
      children.some(({ id }) => id === studentId),
    );
    if (withPlan)
      at(days[5] ?? today, '15:45', () => printed('support-card', { studentId: withPlan.studentId }));
  }
  for (const { id: roundId } of ask('conference:rounds', { yearId: year.id }).rounds)
    at(today, '07:50', () => {
      const { appointments } = ask('conference:appointments', { roundId, date: today });
      for (const { id: appointmentId } of appointments.slice(0, 2))
        printed('conference-slip', { appointmentId });
    });
}
