import { FileDown, Printer } from 'lucide-react';
import { IPC } from '#shared/ipc/channels';
import { ReasonedButton, ReasonLineToolbar } from '../common/buttons';
import { invokeMain } from '../common/client';
import { DocumentExit } from '../common/document-exit';
import type { Destination } from '../common/documents';
import type { Press } from '../common/press';
import type { InRound } from './view';

interface DayPapersProps extends InRound {
  date: string;
  actions: Press;
}

/** Whom she meets on that day, and a prep sheet for each of them. */
export function DayPapers({ round, yearId, sectionId, periodId, date, actions, tell }: DayPapersProps) {
  const scope = { roundId: round.id, ...(sectionId && { sectionId }) };
  const makeAll = (delivery: Destination) =>
    actions.press(`${delivery} ${date}`, async () => {
      const { delivered, savedTo, failureReason } = await invokeMain(IPC.conferenceBatchPrep, {
        ...{ ...scope, date, yearId, gradingPeriodId: periodId },
        output: 'combined',
        delivery,
      });
      if (delivery === 'save') {
        if (!delivered) throw new Error(`Not saved: ${failureReason ?? 'nothing was written.'}`);
        tell(`Prep sheets saved as one document to ${savedTo ?? 'the file you chose'}.`);
      } else {
        if (!delivered) throw new Error(`Not printed: ${failureReason ?? 'the printer refused the job.'}`);
        tell(
          'Prep sheets sent to the printer as one document. Orvane cannot tell whether they came out — check the printer.',
        );
      }
    });

  const prepSheets = (delivery: Destination) => {
    const Icon = delivery === 'save' ? FileDown : Printer;
    return (
      <ReasonedButton
        className="btn exit"
        reason={
          periodId
            ? null
            : 'A prep sheet reports on one grading period, and none is chosen yet. Pick one above.'
        }
        waitsForPress
        focusOnRefusal="grading-period"
        busy={actions.busy()}
        afterPress={actions.answerFor(`${delivery} ${date}`)}
        onClick={() => makeAll(delivery)}
      >
        <Icon className="icon" aria-hidden="true" />
        {delivery === 'save'
          ? `Save all prep sheets for ${date} as a PDF…`
          : `Print all prep sheets for ${date} to a printer…`}
      </ReasonedButton>
    );
  };

  return (
    <div className="paper-row">
      <ReasonLineToolbar>
        <DocumentExit
          what={`the ${date} schedule`}
          templateId="conference-day-schedule"
          params={{ ...scope, asOf: date }}
          busy={actions.busy()}
          onDelivered={tell}
        />
        {prepSheets('save')}
        {prepSheets('print')}
      </ReasonLineToolbar>
    </div>
  );
}
