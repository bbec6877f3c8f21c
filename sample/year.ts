import type { Sample, SampleClass } from './sample';

const CLASSES = {
  looking: ['Room 12'],
  measuring: ['Room 21', 'Room 22', 'Room 23', 'Room 24', 'Room 25', 'Room 26'],
};

type Needs = Pick<Sample, 'ask' | 'at' | 'size'> & { schoolDays: string[] };

/** Opens the school year and its classes, in the summer before it. */
export function openYear({ ask, at, size, schoolDays }: Needs): Pick<Sample, 'year' | 'periods' | 'classes'> {
  const [startDate = '', endDate = ''] = [schoolDays[0], schoolDays.at(-1)];
  const begins = Number(startDate.slice(0, 4));
  return at(`${begins}-08-17`, '09:10', () => {
    const year = ask('year:create', {
      label: `${begins}–${String(begins + 1).slice(2)}`,
      startDate,
      endDate,
    });
    const classes = CLASSES[size].map((name): SampleClass => {
      const { id } = ask('section:create', { yearId: year.id, name, gradeLevel: '4', isHomeroom: true });
      return { id, name, subjects: ask('subject:list', { sectionId: id }).subjects, children: [] };
    });
    return { year, classes, periods: ask('year:periods', { yearId: year.id }).periods };
  });
}
