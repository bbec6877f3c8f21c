import type { Sample } from './sample';

const OPENINGS = [
  'explains her thinking out loud, and the whole table follows.',
  'has settled in well and asks for help before a task gets too big.',
  'reads every day now, and tells the class about it.',
  'works carefully and is learning to trust a first answer.',
];
const NEXT = [
  'Next we are working on longer pieces of writing: a plan first, then a paragraph a day.',
  'Ten minutes of times tables a few evenings a week would help a great deal.',
  'Reading together in the evening, in any language, helps more than anything else.',
];

/** Adds report card comments for the first grading period. A few children have none yet. */
export function documents({ ask, at, random, classes, days, periods, year, size }: Sample): void {
  const [period] = periods;
  const lastDay = days.at(-1);
  if (!period || !lastDay) return;
  const write = (studentId: string, body: string) =>
    ask('documents:save-comment', {
      ...{ studentId, gradingPeriodId: period.id, yearId: year.id, kind: 'report-card' },
      body,
    });
  at(lastDay, '07:20', () => {
    for (const { children } of classes) {
      for (const { id, first_name } of children)
        if (random.chance(80)) write(id, `${first_name} ${random.pick(OPENINGS)} ${random.pick(NEXT)}`);
      const [talker, cleared] = children;
      if (size !== 'looking' || !talker || !cleared) continue;
      write(talker.id, LONG);
      write(cleared.id, '');
    }
  });
}

const LONG = [
  'This has been a quarter of large steps. In September every sentence was written, rubbed out and written again; now a whole page is planned, drafted and read aloud to a friend before anyone is asked whether it is right.',
  'In math, regrouping is secure, and equivalent fractions are nearly there. The quizzes show more than the homework does: three pieces were not handed in, and they were the ones with the practice that the quizzes ask for. A fixed place and a fixed time for homework would change that quickly.',
  'In science the group relied on careful notes about the circuits, down to the drawing that showed why the second bulb stayed dark. That kind of looking closely is a real strength.',
  'Socially, recess is easier than it was. When a game goes wrong there is now a pause before the answer, and twice this month that pause was what kept everybody playing.',
  'Next quarter we will work on longer pieces of writing, on times tables up to twelve, and on asking a question in front of the whole class. Reading together for ten minutes in the evening, in any language, helps more than anything else. Thank you for all that you do at home.',
].join('\n\n');
