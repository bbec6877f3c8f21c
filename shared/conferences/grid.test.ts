import { expect, it } from 'vitest';
import { generateSlots, type RoundConfig, slotDates, validateRound } from './grid';

const DAY = '2026-11-12';
const span = (text: string, date = DAY) => {
  const [start = '', end = ''] = text.split('–');
  return { date, start, end };
};
const round = (given: Partial<RoundConfig>): RoundConfig => ({
  from: DAY,
  to: '2026-11-13',
  slotMinutes: 15,
  bufferMinutes: 0,
  windows: [],
  breaks: [],
  ...given,
});

it.each<
  [
    string,
    { windows: string[]; breaks?: string[] } & Partial<Pick<RoundConfig, 'slotMinutes' | 'bufferMinutes'>>,
    string,
  ]
>([
  [
    'a break starts the rhythm anew',
    { windows: ['15:30–18:00'], breaks: ['16:30–16:45'], bufferMinutes: 5 },
    '15:30–15:45 15:50–16:05 16:10–16:25 16:45–17:00 17:05–17:20 17:25–17:40 17:45–18:00',
  ],
  ['no slot is shorter than the others', { windows: ['15:30–16:00'], slotMinutes: 20 }, '15:30–15:50'],
  ['one minute too little', { windows: ['15:30–15:49'], slotMinutes: 20 }, ''],
  ['a break beside a slot', { windows: ['16:00–16:45'], breaks: ['16:15–16:30'] }, '16:00–16:15 16:30–16:45'],
  [
    'breaks that overlap each other',
    { windows: ['16:00–17:00'], breaks: ['16:00–16:20', '16:10–16:40'] },
    '16:40–16:55',
  ],
])('%s', (_, { windows, breaks = [], ...given }, slots) => {
  const config = round({
    ...given,
    windows: windows.map((text) => span(text)),
    breaks: breaks.map((text) => span(text)),
  });
  expect(
    generateSlots(config)
      .map(({ start, end }) => `${start}–${end}`)
      .join(' '),
  ).toBe(slots);
  expect(validateRound(config)).toEqual([]);
});

it('offers the days of a round in order, and says what is wrong with it', () => {
  const config = round({
    bufferMinutes: -5,
    slotMinutes: 3,
    windows: [
      span('16:00–17:00', '2026-11-13'),
      span('16:00–17:00'),
      span('16:30–17:30'),
      span('16:45–18:00'),
      span('16:00–17:00', '2026-11-14'),
    ],
    breaks: [span('17:00–16:00')],
  });
  expect(slotDates(generateSlots({ ...config, slotMinutes: 15, bufferMinutes: 0 }))).toEqual([
    DAY,
    '2026-11-13',
  ]);
  expect(validateRound(config)).toEqual([
    'A slot is between 5 and 120 minutes.',
    'A buffer cannot be negative.',
    "The window on 2026-11-14 is outside the round's dates.",
    'Two windows on 2026-11-12 overlap.',
    'The break on 2026-11-12 ends before it starts.',
  ]);
});
