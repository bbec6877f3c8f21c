import { type ReactNode, useState } from 'react';
import { displayName } from '#shared/roster/names';
import { dollarsToCents, formatCents } from '#shared/text/money';
import { useAskPanel } from './common/ask-panel';
import { Avatar } from './common/avatar';
import { Bar, BarRows } from './common/bars';
import { ReasonedButton, ReasonLineToolbar, RefusalHint } from './common/buttons';
import { Chips } from './common/chips';
import { Disclosure } from './common/disclosure';
import { DocumentExit } from './common/document-exit';
import { type Next, useDraft } from './common/draft';
import { EmptyState } from './common/empty-state';
import { EntryForm } from './common/entry-form';
import { CheckField, ChoiceField, DateField, LongTextField, PickOne, TextField } from './common/fields';
import { FullWindowDialog } from './common/full-window-dialog';
import { LeaveCheck } from './common/leave-check';
import { stillNeeds } from './common/missing-fields';
import { mountPage } from './common/mount-page';
import { useMoving } from './common/moving';
import { Refused } from './common/not-saved';
import { Notice, StatusLine } from './common/notice';
import { CountField, MoneyField, NumberField } from './common/number-fields';
import { useOpenRows } from './common/open-rows';
import { usePress } from './common/press';
import { askForPrinter } from './common/printer-choice';
import { RecordRow } from './common/record-row';
import { StepButtons } from './common/step-buttons';
import { StudentChoice } from './common/student-choice';
import { StudentSearch } from './common/student-search';
import { SubPageHead } from './common/sub-page-head';
import { Segments, Tabs } from './common/tabs';
import { TickGroup } from './common/tick-group';
import { FromUntil, TimeField } from './common/time-fields';
import './frame/frame.css';
import './widgets.css';

/**
 * Shows every common component in every state, in both palettes. Look here before you build another one.
 * The tests of the common components use this page.
 */

const nothing = () => {};
const refuse = async (sentence: string) => {
  await new Promise((resolve) => setTimeout(resolve, 40));
  throw new Error(sentence);
};

function Palette({ scheme }: { scheme: 'light' | 'dark' }) {
  const id = (name: string) => `${scheme}-${name}`;
  return (
    <section className="swatch" style={{ colorScheme: scheme }} aria-label={scheme}>
      <h1>Widgets, {scheme}</h1>
      <Buttons />
      <Entries id={id} />
      <Fields id={id} />
      <Checked id={id} />
      <TimesAndNumbers id={id} />
      <Choices id={id} />
      <Moves />
      <Said />
      <Panels id={id} />
      <SubPage />
      <Records />
      <Charts />
    </section>
  );
}

type Ids = { id: (name: string) => string };

function Buttons() {
  const { press, answerFor, busy } = usePress<'save' | 'print'>();
  return (
    <>
      <div className="toolbar">
        <button type="button" className="btn main">
          Apply this chart
        </button>
        <button type="button" className="btn">
          Shuffle unlocked
        </button>
        <button type="button" className="btn" disabled aria-busy="true">
          Working…
        </button>
        <button type="button" className="btn in-row">
          Bring back…
        </button>
        <button type="button" className="link">
          take it back…
        </button>
      </div>
      <ReasonLineToolbar note="24 of 26 seated">
        <ReasonedButton className="btn main" reason="Make the groups first.">
          Rotate
        </ReasonedButton>
        <ReasonedButton reason="Everyone is still at their first station.">Back one</ReasonedButton>
        <DocumentExit what="the class summary" templateId="class-summary" params={() => null} />
      </ReasonLineToolbar>
      <ReasonLineToolbar>
        <ReasonedButton
          reason={null}
          busy={busy('save')}
          afterPress={answerFor('save')}
          onClick={() => press('save', () => refuse('That grading period is no longer here.'))}
        >
          Save, refused
        </ReasonedButton>
        <ReasonedButton
          reason={null}
          busy={busy('print')}
          afterPress={answerFor('print')}
          onClick={() => press('print', async () => {})}
        >
          Print, done
        </ReasonedButton>
      </ReasonLineToolbar>
    </>
  );
}

/** A list whose rows have buttons, with a form that adds a row and one that corrects it. */
function Entries({ id }: Ids) {
  const [classes, setClasses] = useState([{ id: id('room'), name: 'Room 12' }]);
  const { draft, field, emptied } = useDraft(id('new'), { name: '' });
  const { name } = draft;
  const correcting = useOpenRows();
  const { press, answerFor, busy, outcome } = usePress();
  const add = () =>
    press('add', async () => {
      setClasses((all) => [...all, { id: id(name), name }]);
      return `${name} was added.`;
    });
  const remove = (each: (typeof classes)[number]) =>
    press(`remove ${each.id}`, async () => {
      if (each.name === 'Room 12') await refuse('Room 12 has 26 children on its roll.');
      setClasses(classes.filter((other) => other !== each));
    });

  return (
    <>
      <StatusLine sentence={outcome} />
      <section className="card">
        <h2>Classes</h2>
        <ul className="rows">
          {classes.map((each) => (
            <RecordRow
              key={each.id}
              about={<b>{each.name}</b>}
              instead={
                correcting.has(each) && (
                  <EntryForm
                    inCard
                    confirm="Save the class"
                    busy={false}
                    afterPress={null}
                    onSubmit={() => correcting.close(each)}
                    opened={{
                      startAt: `${each.id}-name`,
                      leave: 'Leave it unchanged',
                      onLeave: () => correcting.close(each),
                    }}
                  >
                    <TextField
                      id={`${each.id}-name`}
                      label="Class name"
                      value={each.name}
                      onChange={nothing}
                    />
                  </EntryForm>
                )
              }
            >
              <button type="button" className="btn in-row" onClick={() => correcting.open(each)}>
                Correct this class…
              </button>
              <ReasonedButton
                className="btn in-row"
                reason={null}
                busy={busy(`remove ${each.id}`)}
                afterPress={answerFor(`remove ${each.id}`)}
                onClick={() => remove(each)}
              >
                Remove class
              </ReasonedButton>
            </RecordRow>
          ))}
        </ul>
      </section>
      <EntryForm
        title="Add a class"
        refusal={stillNeeds('This class', [
          { missing: name.trim() === '', words: 'a name', field: field('name').id },
        ])}
        confirm="Add class"
        busy={busy('add')}
        afterPress={answerFor('add')}
        onSubmit={add}
        next={emptied()}
      >
        <TextField label="Class name" {...field('name')} />
        <Refused next={REFUSED} afterPress="That name is taken." />
      </EntryForm>
    </>
  );
}

const REFUSED: Next = {
  empty: () => nothing,
  hasUnsentWords: true,
  hasUnsentElsewhere: false,
  refused: [{ id: 0, words: 'Room 9 · Grade 3', takeBack: nothing, drop: nothing }],
};

function Fields({ id }: Ids) {
  const [date, setDate] = useState('2026-10-13');
  const [grade, setGrade] = useState('');
  const [text, setText] = useState('');
  const [homeroom, setHomeroom] = useState(true);
  const [tab, setTab] = useState('math');
  const [view, setView] = useState('scores');
  const [kind, setKind] = useState('observation');
  return (
    <>
      <div className="beside">
        <TextField
          id={id('points')}
          label="Points possible"
          hint="Use 0 for pure extra credit."
          value="20"
          onChange={nothing}
        />
        <TextField
          id={id('again')}
          label="Type it again"
          wrong="These do not match."
          value="amber violin"
          onChange={nothing}
        />
        <ChoiceField
          id={id('grade')}
          label="Grade level"
          choose="— which grade? —"
          options={[
            { value: '3', label: 'Grade 3' },
            { value: '4', label: 'Grade 4' },
          ]}
          value={grade}
          onChange={setGrade}
        />
        <LongTextField id={id('note')} label="Note" value={text} onChange={setText} />
        <PickOne
          label="Kind of note"
          options={[
            { value: 'observation', label: 'Observation — can appear in documents' },
            { value: 'private', label: 'Private — never printed, never exported' },
          ]}
          value={kind}
          onChange={setKind}
        />
      </div>
      <div className="toolbar">
        <DateField id={id('date')} label="Date" inline value={date} onChange={setDate} />
        <span className="hint">the screen works with {date || 'no date'}</span>
        <CheckField label="Self-contained homeroom" checked={homeroom} onChange={setHomeroom} />
      </div>
      <div className="tab-row">
        <Tabs
          label="Subject"
          tabs={[
            { key: 'math', label: 'Math' },
            { key: 'ela', label: 'ELA' },
            { key: 'science', label: 'Science' },
          ]}
          chosen={tab}
          onChoose={setTab}
        />
        <Segments
          label="View"
          tabs={[
            { key: 'scores', label: 'Scores' },
            { key: 'setup', label: 'Setup' },
          ]}
          chosen={view}
          onChoose={setView}
        />
      </div>
    </>
  );
}

/** A form with faults. If it is sent unchanged, each field says what is wrong with it. */
function Checked({ id }: Ids) {
  const [sent, setSent] = useState(0);
  const { draft, field } = useDraft(id('lesson'), {
    topic: '',
    seats: '22.5',
    date: '',
    start: '10:30',
    end: '10:00',
  });
  return (
    <EntryForm
      title="Add a lesson"
      confirm="Add lesson"
      busy={false}
      afterPress={sent > 0 ? `Sent ${sent}: ${Object.values(draft).join(' ')}` : null}
      onSubmit={() => setSent(sent + 1)}
    >
      <div className="field-row">
        <TextField label="Topic" required="A lesson needs a topic." longest={12} {...field('topic')} />
        <NumberField label="Seats" required min={0} max={40} {...field('seats')} />
        <DateField label="Day" required {...field('date')} />
        <FromUntil
          from={{ label: 'Starts', required: true, ...field('start') }}
          until={{ label: 'Ends', required: true, ...field('end') }}
        />
      </div>
    </EntryForm>
  );
}

function TimesAndNumbers({ id }: Ids) {
  const [back, setBack] = useState('');
  const [minutes, setMinutes] = useState(5);
  const [amount, setAmount] = useState('12.5');
  return (
    <>
      <div className="field-row">
        <MoneyField
          id={id('amount')}
          label="Amount"
          hint={formatCents(dollarsToCents(amount) || 0)}
          min={0}
          value={amount}
          onChange={setAmount}
        />
      </div>
      <div className="toolbar">
        <TimeField id={id('back')} label="Back at" inline value={back} onChange={setBack} />
        <CountField
          id={id('minutes')}
          label="Minutes"
          inline
          max={180}
          value={minutes}
          onChange={setMinutes}
        />
        <span className="hint">
          back {back || 'never'}, after {minutes} min
        </span>
      </div>
    </>
  );
}

const NAMESAKES = [
  { id: '1', goesBy: 'Jonah', fullName: 'Jonah Weiss' },
  { id: '2', goesBy: 'Ify', fullName: 'Ifeoma Eze' },
  { id: '3', goesBy: 'Jonah', fullName: 'Jonathan Alvarado Ruiz' },
];

function Choices({ id }: Ids) {
  const [child, setChild] = useState('');
  const [text, setText] = useState('');
  const [found, setFound] = useState('');
  const [minutes, setMinutes] = useState<string | null>('10');
  const [classes, setClasses] = useState(['Room 12']);
  const [week, setWeek] = useState(0);
  return (
    <>
      <div className="beside">
        <StudentChoice id={id('child')} students={NAMESAKES} value={child} onChange={setChild} />
        <StudentSearch
          id={id('search')}
          label="Students involved"
          nobody="No student matches that."
          text={text}
          onType={setText}
          onPick={(student) => {
            setFound(displayName(student));
            setText('');
          }}
        />
      </div>
      {found && <p className="hint">About {found}</p>}
      <Chips
        label="How long?"
        chips={['5', '10', '15', '30'].map((each) => ({ value: each, label: `${each} min` }))}
        chosen={minutes}
        onPress={(each) => setMinutes(each === minutes ? null : each)}
      />
      <Chips
        label="What was it?"
        busy={minutes === null}
        chips={['Assembly', 'Drill', 'Unexpected visitor'].map((each) => ({ value: each, label: each }))}
        onPress={nothing}
      />
      <TickGroup
        label="Classes"
        options={['Room 12', 'Room 14', 'Science with Grade 4'].map((each) => ({ value: each, label: each }))}
        value={classes}
        onChange={setClasses}
      />
      <ReasonLineToolbar>
        <StepButtons
          of="week"
          onStep={(by) => setWeek(week + by)}
          noneBefore={
            week === 0 ? 'This is the first week of the school year — there is none before it.' : null
          }
        >
          <b>Week {week + 1}</b>
        </StepButtons>
      </ReasonLineToolbar>
      <div className="toolbar">
        <StepButtons onStep={nothing} onToday={nothing}>
          2026-10-12 to 2026-10-18
        </StepButtons>
      </div>
    </>
  );
}

/** Names that can be moved between groups. */
function Moves() {
  const [groups, setGroups] = useState([['Ify', 'Mateo'], ['Seo-yun'], []] as string[][]);
  const moving = useMoving<number>(
    (name, to) =>
      setGroups(
        groups.map((members, group) => [
          ...members.filter((member) => member !== name),
          ...(group === to ? [name] : []),
        ]),
      ),
    groups.map((_, group) => group),
  );
  return (
    <div className="beside">
      {groups.map((members, group) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a group is its number.
        <article className="card" key={group} aria-label={`Group ${group + 1}`} {...moving.place(group)}>
          <ReasonedButton
            className="link"
            waitsForPress
            reason={moving.held ? null : 'Pick a name up first, then press a group to move them into it.'}
            onClick={() => moving.putDown(group)}
          >
            {`${group + 1}. Group ${group + 1}`}
          </ReasonedButton>
          <div className="chips">
            {members.map((name) => (
              <button type="button" className="chip" key={name} {...moving.thing(name)}>
                {name}
              </button>
            ))}
            {members.length === 0 && <span className="hint">empty</span>}
          </div>
        </article>
      ))}
    </div>
  );
}

function SubPage() {
  const [open, setOpen] = useState(false);
  return open ? (
    <SubPageHead back="All forms" onBack={() => setOpen(false)} title="Field trip to the Science Centre">
      <button type="button" className="btn">
        Mark all returned
      </button>
    </SubPageHead>
  ) : (
    <ul className="rows">
      <li>
        <b>Field trip to the Science Centre</b>
        <span className="hint">
          <Bar percent={46} title="12 of 26" /> 12/26 back
        </span>
        <button type="button" className="btn in-row" id="open-form" onClick={() => setOpen(true)}>
          Open
        </button>
      </li>
    </ul>
  );
}

function Said() {
  return (
    <>
      <div className="stack close">
        <Notice>Orvane asks where the file goes.</Notice>
        <Notice kind="error">That grading period is no longer here.</Notice>
        <Notice kind="warn">Add a school year on the “Year & classes” screen first.</Notice>
        <Notice kind="done">Everyone is seated, and nothing is broken.</Notice>
        <RefusalHint sentence="The choice was not kept. Try it again." />
      </div>
      <div className="beside">
        <EmptyState
          kind="not-set-up"
          message="No layout yet."
          whatItWillShow="A layout is the room itself — desks, tables, the door."
          action={{ label: 'Create a layout…', onClick: nothing }}
        />
        <EmptyState
          kind="filtered"
          message="Nobody has this class as their homeroom on this day."
          onClear={{ label: 'Go to today', onClick: nothing }}
        />
      </div>
      <EmptyState kind="allClear" message="Nothing is missing." detail="Every score of this period is in." />
      <div className="toolbar">
        <span className="tag danger">absent</span>
        <span className="tag warn">tardy 08:52</span>
        <span className="tag">taken</span>
        <span className="badge">3</span>
        <span className="badge quiet">2</span>
        <kbd>Ctrl+D</kbd>
      </div>
      <Disclosure title="Which reasons count as excused">
        <p className="hint">Illness, medical appointment, family.</p>
      </Disclosure>
    </>
  );
}

function Panels({ id }: Ids) {
  const { ask, panel } = useAskPanel();
  const [over, setOver] = useState(false);
  const [removed, setRemoved] = useState('');

  const askReason = () =>
    ask({
      aria: 'Before removing a student',
      title: 'Remove Ify from this class?',
      keeps: 'Everything on the record stays.',
      changes: ['Ify leaves the class list today.', 'The seat is free.'],
      fields: [
        { id: id('why'), label: 'Why?', missing: 'a reason', example: 'moved to another school' },
        { id: id('when'), label: 'Last day', kind: 'date', missing: 'a date' },
        { id: id('more'), label: 'Anything else?', kind: 'long', optional: true },
      ],
      confirm: 'Remove Ify',
      run: async (values) => {
        if (values[id('why')] === 'refuse') await refuse('That student is no longer here.');
        setRemoved(JSON.stringify(values));
      },
    });
  const askTwice = () =>
    ask({
      aria: 'First question',
      title: 'Change the folder?',
      fields: [],
      confirm: 'Change it',
      run: async () => askReason(),
    });

  const { press, answerFor } = usePress<'print'>();
  const printEach = () =>
    press('print', () =>
      askForPrinter(ask, {
        aria: 'Choosing a printer',
        title: 'Print one document per student',
        keeps: '26 print jobs go to the printer you name here.',
        confirm: 'Print them',
        noPrinter: 'No printer is set up on this computer, so nothing can be printed.',
        print: async (deviceName) => setRemoved(`sent to ${deviceName}`),
      }),
    );

  return (
    <>
      <ReasonLineToolbar>
        <ReasonedButton reason={null} afterPress={answerFor('print')} onClick={printEach}>
          Print one each…
        </ReasonedButton>
      </ReasonLineToolbar>
      <div className="toolbar">
        <button type="button" className="btn" onClick={askReason}>
          Ask for a reason…
        </button>
        <button type="button" className="btn" onClick={askTwice}>
          Ask twice…
        </button>
        <button type="button" className="btn" onClick={() => setOver(true)}>
          Cover the window…
        </button>
      </div>
      {removed && <p className="hint">{removed}</p>}
      <div className="panel still">
        <LeaveCheck
          title="Leave this note?"
          detail="What you typed here goes with it."
          onKeep={nothing}
          onLeave={nothing}
        />
      </div>
      {panel}
      {over && (
        <FullWindowDialog label="The name drawn" onClose={() => setOver(false)}>
          <h1>Ify</h1>
          <button type="button" className="btn main" onClick={() => setOver(false)}>
            Back to the class
          </button>
        </FullWindowDialog>
      )}
    </>
  );
}

const STATES: readonly (readonly [head: string, look: string, text: string])[] = [
  ['scored', 'cursor', '9.5'],
  ['late', 'late', '8'],
  ['missing', 'missing', 'M'],
  ['excused', 'status', 'Ex'],
  ['not assessed', 'status', '—'],
  ['below 60%', 'low', '4.5'],
  ['dropped', 'dropped', '6'],
];

function Records() {
  return (
    <>
      <div className="grid-box">
        <table
          className="scores"
          style={{ '--columns': STATES.length } as React.CSSProperties}
          aria-label="The states of a score"
        >
          <thead>
            <tr>
              <th scope="col">Student</th>
              {STATES.map(([head]) => (
                <th scope="col" key={head}>
                  <b>{head}</b>
                </th>
              ))}
              <th scope="col">
                <b>Grade</b>
              </th>
            </tr>
          </thead>
          <tbody>
            <tr>
              <th scope="row" className="here">
                Ify Eze
              </th>
              {STATES.map(([head, look, text]) => (
                <td className={look} key={head}>
                  {text}
                </td>
              ))}
              <td>
                <b>72.9</b>
                <span className="band">C</span>
              </td>
            </tr>
          </tbody>
        </table>
      </div>
      <section className="card">
        <div className="card-head">
          <h2>2 students</h2>
          <button type="button" className="btn">
            Import a list…
          </button>
        </div>
        <div className="people">
          <div className="person">
            <button type="button">
              <Avatar name="Ify" />
              <b>Ify Eze</b>
            </button>
            <span className="tags">
              <span className="tag danger">health</span>
            </span>
          </div>
          <div className="person picked">
            <button type="button">
              <Avatar name="Seo-yun" />
              <b>Seo-yun Kim</b>
            </button>
          </div>
        </div>
        <table className="list">
          <thead>
            <tr>
              <th>Student</th>
              <th className="figure">Present</th>
              <th className="figure">Tardy</th>
            </tr>
          </thead>
          <tbody>
            {['Chidera Abara', 'Mateo Alvarado Ruiz'].map((student) => (
              <tr key={student}>
                <td>{student}</td>
                <td className="figure">45</td>
                <td className="figure">1</td>
              </tr>
            ))}
          </tbody>
        </table>
        <ul className="rows">
          <li>
            <div>
              <b>Oisín Brennan</b>
              <p className="hint">Removed 9/18/2026 from Room 14 — moved to another school.</p>
            </div>
            <button type="button" className="btn in-row">
              Bring back…
            </button>
          </li>
        </ul>
      </section>
    </>
  );
}

function Charts(): ReactNode {
  return (
    <div className="card stack">
      <BarRows
        label="By week"
        rows={[
          { key: '2026-09-07', value: 45, figure: '45 min' },
          { key: '2026-09-14', value: 0, figure: '—' },
          { key: '2026-09-21', value: 85, figure: '1 h 25 min' },
        ]}
      />
    </div>
  );
}

mountPage(
  <main className="swatches">
    <Palette scheme="light" />
    <Palette scheme="dark" />
  </main>,
);
