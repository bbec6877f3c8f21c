import type { Sample, SampleClass } from './sample';

type Lesson = [startTime: string, endTime: string, label: string, location?: string];

const MORNING: Lesson[] = [
  ['08:30', '08:45', 'Morning meeting'],
  ['08:45', '10:00', 'ELA'],
  ['10:00', '10:15', 'Snack and recess', 'Playground'],
  ['10:15', '11:15', 'Math'],
  ['11:15', '12:00', 'Lunch', 'Cafeteria'],
];
const AFTERNOON: Lesson[] = [
  ['12:45', '13:30', 'Science'],
  ['13:30', '14:15', 'Social Studies'],
  ['14:15', '14:45', 'Read-aloud and packing up'],
];
const SPECIALS = ['Art', 'Music', 'PE', 'Library', 'PE', 'Spanish'];

/** Adds a six-day rotation, a regular and a short day, the holidays, and the events of the whole year. */
export function schedule({ ask, at, year, classes, days, daysAhead, holidays }: Sample): void {
  const yearId = year.id;
  at(`${year.start_date.slice(0, 4)}-08-18`, '10:30', () => {
    for (const { label, from, to } of holidays)
      ask('calendar:mark', { yearId, from, to, label, kind: 'holiday' });

    const template = (name: string, isDefault: boolean, lessons: Lesson[]) => {
      const { id: templateId } = ask('schedule:create-template', { yearId, name, isDefault }).template;
      for (const lesson of lessons)
        for (const block of blocksOf(lesson, classes)) ask('schedule:add-block', { templateId, ...block });
      return templateId;
    };
    const regular = template('Regular day', true, [...MORNING, ...AFTERNOON]);
    const early = template('Early release', false, MORNING);

    const { cycle } = ask('schedule:create-cycle', {
      yearId,
      kind: 'rotating',
      anchorDate: year.start_date,
      labels: ['A', 'B', 'C', 'D', 'E', 'F'],
    });
    for (const [place, { id: cycleDayId }] of cycle.days.entries()) {
      ask('schedule:set-cycle-day-template', { cycleDayId, templateId: regular });
      const name = SPECIALS[place] ?? '';
      ask('schedule:add-special', { cycleDayId, name, startTime: '12:00', endTime: '12:45' });
    }

    const schoolYear = [...days, ...daysAhead];
    for (const [place, date] of schoolYear.entries()) {
      const drill = { yearId, date, startTime: '10:30', endTime: '10:40' };
      if (place % 22 === 10) ask('schedule:add-event', { ...drill, kind: 'fire-drill', title: 'Fire drill' });
      if (place % 44 === 35)
        ask('schedule:set-exception', { yearId, date, templateId: early, note: 'Conferences' });
      if (place % 44 === 33)
        ask('schedule:add-event', {
          yearId,
          date,
          kind: 'deadline',
          title: 'Progress reports to the office',
        });
    }
    const [date = ''] = schoolYear.slice(34);
    ask('schedule:add-event', { yearId, date, kind: 'picture-day', title: 'Picture day' });
  });
}

/** A lesson in a subject becomes one block for each class. Anything else is a single block for all classes. */
function blocksOf([startTime, endTime, label, location]: Lesson, classes: SampleClass[]) {
  const block = { startTime, endTime, label, ...(location && { location }) };
  const own = classes.flatMap(({ id, subjects }) => {
    const subject = subjects.find(({ name }) => name === label);
    return subject ? [{ ...block, sectionId: id, subjectId: subject.id }] : [];
  });
  return own.length > 0 ? own : [block];
}
