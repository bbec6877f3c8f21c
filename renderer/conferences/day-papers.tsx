/*
 * Offers the papers for one day of a conference round: the schedule as a document, and the prep
 * sheets of that day as one combined batch. Both use the same round and optional section, and both
 * are disabled through the `Press` that the parent supplies.
 */
import { IPC } from '#shared/ipc/channels';
import { ReasonLineToolbar } from '../common/buttons';
import { invokeMain } from '../common/client';
import { DocumentExit, ExitPair } from '../common/document-exit';
import type { Press } from '../common/press';
import { type Destination, describeSet } from '../common/print-or-save';
import type { InRound } from './view';

interface DayPapersProps extends InRound {
  date: string;
  actions: Press;
}

/** Prints or saves the teacher's schedule for one day, and a prep sheet for each child on it. */
export function DayPapers({ round, yearId, sectionId, periodId, date, actions, tell }: DayPapersProps) {
  // The section is left out when none is chosen, rather than sent as an empty value.
  const scope = { roundId: round.id, ...(sectionId && { sectionId }) };
  // The date is part of the key, so days sharing one `Press` keep their answers apart.
  const keyOf = (delivery: Destination) => `${delivery} ${date}`;
  const makeAll = (delivery: Destination) =>
    actions.press(keyOf(delivery), async () => {
      const run = await invokeMain(IPC.conferenceBatchPrep, {
        ...{ ...scope, date, yearId, gradingPeriodId: periodId },
        output: 'combined',
        delivery,
      });
      const sentence = describeSet('Prep sheets', delivery, run);
      // A delivered batch is reported through `tell`. Otherwise the sentence is put beside the
      // button that was pressed, under the same key that `answerFor` reads.
      if (run.delivered) tell(sentence);
      else actions.say(keyOf(delivery), sentence);
    });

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
        <ExitPair
          what={`all prep sheets for ${date}`}
          reason={
            periodId
              ? null
              : 'A prep sheet reports on one grading period, and none is chosen yet. Pick one above.'
          }
          waitsForPress
          focusOnRefusal="grading-period"
          busy={actions.busy()}
          answerFor={(delivery) => actions.answerFor(keyOf(delivery))}
          onPress={makeAll}
        />
      </ReasonLineToolbar>
    </div>
  );
}
