import './family.css';
import { useState } from 'react';
import type { LastContact, StalenessFlag, StalenessRow } from '#shared/family/replies';
import { DEFAULT_STALE_WEEKS } from '#shared/family/staleness';
import { IPC } from '#shared/ipc/channels';
import { ReasonLineToolbar } from '../common/buttons';
import {
  ClassPicker,
  NoClassNotice,
  ScreenWithoutYear,
  useYearAndClass,
  type YearAndClass,
} from '../common/classes';
import { DocumentExit } from '../common/document-exit';
import { type ListColumn, ListTable } from '../common/list-table';
import { useLastGoodData, useLoad } from '../common/load';
import { useMinute } from '../common/minute';
import { Notice, StatusLine, useMessageFor } from '../common/notice';
import { CountField } from '../common/number-fields';
import { ProfileInPlace } from '../roster';
import { Tone } from './contact-entry';
import { NameAndBan } from './name-and-ban';
import { EmergencySheetFreshness, useOfficeCopy } from './office-copy';

const MOST_WEEKS = 40;

/** Shows how long ago each family of a class was last spoken to about their own child. */
export function FamilyContact() {
  const where = useYearAndClass();
  if (!where.year) return <ScreenWithoutYear name="Family" from={where} />;
  const yearId = where.year.id;
  return (
    <ProfileInPlace yearId={yearId} startAt="family" back="family contact">
      {(openProfile) => <ContactOfYear yearId={yearId} where={where} onOpenProfile={openProfile} />}
    </ProfileInPlace>
  );
}

interface ContactOfYearProps {
  yearId: string;
  where: YearAndClass;
  onOpenProfile: (studentId: string) => void;
}

function ContactOfYear({ yearId, where, onOpenProfile }: ContactOfYearProps) {
  const sectionId = where.chosen?.id;
  const { today: asOf } = useMinute();
  const [staleWeeks, setStaleWeeks] = useState(DEFAULT_STALE_WEEKS);
  const [open, setOpen] = useState<string | null>(null);
  const [delivered, setDelivered] = useMessageFor(sectionId);
  const staleness = useLoad(IPC.familyStaleness, sectionId ? { sectionId, yearId, asOf, staleWeeks } : null);
  const rows = useLastGoodData(staleness)?.rows;
  const roster = sectionId ? { sectionId, yearId } : null;
  const copy = useOfficeCopy(roster, asOf, setDelivered);
  const error = where.error ?? staleness.error;

  return (
    <>
      <header className="screen-head">
        <h1>Family contact</h1>
        <ClassPicker from={where} evenEmpty />
        <CountField
          id="stale-weeks"
          label="Flag after (weeks)"
          inline
          max={MOST_WEEKS}
          value={staleWeeks}
          onChange={(weeks) => setStaleWeeks(Math.min(Math.trunc(weeks), MOST_WEEKS))}
        />
      </header>
      <div className="stack">
        {error && <Notice kind="error">{error}</Notice>}
        {!where.chosen && <NoClassNotice />}
        <StatusLine sentence={delivered} />
        <EmergencySheetFreshness {...copy} />
        <div className="paper-row">
          <ReasonLineToolbar>
            <DocumentExit
              what="the emergency roster"
              templateId="emergency-roster"
              params={() => roster && { ...roster, asOf }}
              busy={copy.actions.busy()}
              onDelivered={setDelivered}
              onFinished={copy.checkAgain}
            />
            <span className="hint">
              Sorted by how long it has been — never-contacted first, not alphabetically.
            </span>
          </ReasonLineToolbar>
        </div>
        {rows && (
          <section className="card" inert={!staleness.data}>
            {rows.length === 0 && <p>Nobody is enrolled in this class yet.</p>}
            <ListTable
              label="Contact with each family"
              columns={columns(open, setOpen)}
              rows={rows}
              keyOf={({ studentId }) => studentId}
              below={(row) =>
                row.studentId === open && (
                  <>
                    <PerAdult {...row} date={asOf} />
                    <button
                      type="button"
                      className="btn in-row"
                      aria-label={`Open profile: ${row.name}`}
                      onClick={() => onOpenProfile(row.studentId)}
                    >
                      Open profile
                    </button>
                  </>
                )
              }
            />
            <p className="hint after-rows">
              Only individualised contact counts. A note that went home to everyone is not contact about
              anyone, so it resets nothing here.
            </p>
          </section>
        )}
      </div>
    </>
  );
}

const FLAG_LABELS: Readonly<Record<StalenessFlag, string>> = {
  'no-contact': 'no recent contact',
  'concern-unanswered': 'concern, nothing since',
  'zero-ytd': 'nothing all year',
};

const columns = (
  open: string | null,
  setOpen: (studentId: string | null) => void,
): ListColumn<StalenessRow>[] => [
  [
    'Family',
    ({ studentId, name }) => (
      <button
        type="button"
        className="link"
        aria-expanded={studentId === open}
        onClick={() => setOpen(studentId === open ? null : studentId)}
      >
        {name}
      </button>
    ),
  ],
  ['Last contact', (row) => <SinceContact {...row} />],
  ['Tone', ({ lastTone }) => (lastTone ? <Tone tone={lastTone} /> : '—')],
  ['This year', ({ countThisPeriod }) => countThisPeriod, 'figure'],
  [
    'Flags',
    ({ flags }) => (
      <div className="tags">
        {flags.map((flag) => (
          <span className="tag warn" key={flag}>
            {FLAG_LABELS[flag] ?? flag}
          </span>
        ))}
      </div>
    ),
  ],
];

const inDays = (count: number) => (count === 1 ? '1 day' : `${count} days`);

function SinceContact({ lastContact, daysSince }: LastContact) {
  return (
    <>
      {lastContact ?? <span className="hint">never</span>}
      {daysSince !== null && ` · ${inDays(daysSince)}`}
    </>
  );
}

/**
 * Lists the last contact with each adult. So a contact with one parent does not hide that the other has not been spoken to.
 */
function PerAdult({ adults, perAdult, bans, date }: StalenessRow & { date: string }) {
  if (adults.length === 0) return <p>No adults recorded for this child.</p>;
  return (
    <>
      <b>Per adult</b>
      <ul>
        {adults.map((adult) => {
          const last = perAdult.find(({ adultId }) => adultId === adult.id);
          return (
            <li key={adult.id}>
              <NameAndBan adult={adult} bans={bans} date={date} /> ·{' '}
              {last?.lastContact ? (
                `${last.lastContact} (${inDays(last.daysSince ?? 0)})`
              ) : (
                <span className="tag">never contacted</span>
              )}
            </li>
          );
        })}
      </ul>
    </>
  );
}
