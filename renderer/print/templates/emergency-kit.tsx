// biome-ignore-all lint/suspicious/noArrayIndexKey: two lines can read the same, and nothing on paper moves
import type { Printed } from '#shared/print/templates';
import { toldApart } from '#shared/roster/names';
import { ChildName, Photo } from '../child';
import { Sheet } from '../sheet';
import { Unbroken } from '../unbroken';
import { CriticalFlags, CUSTODY, identityOf } from './sub-page';

type Kit = Printed<'emergency-kit'>;

/** This page is read outside, in a hurry, by the person who counts the children. */
export function EmergencyKit({ payload, params }: Kit) {
  const names = payload['ID-GN'] ?? [];
  return (
    <Sheet
      className="sub-page kit"
      title="Emergency kit"
      meta={identityOf(params, params.targetDate)}
      foot={params.sectionName}
      note={
        <>
          <p className="strong">{params.reprintLine}</p>
          {!params.attendanceFinalized && <p className="box strong banner">{params.notTakenBanner}</p>}
          <Accountability payload={payload} params={params} />
        </>
      }
    >
      {names.length === 0 && <p>Nobody is enrolled on this date.</p>}
      <ul className="halves">
        {names.map((_, index) => (
          <Child key={index} payload={payload} index={index} />
        ))}
      </ul>
    </Sheet>
  );
}

function Accountability({ payload, params }: Kit) {
  const names = toldApart(
    (payload['ID-GN'] ?? []).map(({ goesBy }, index) => ({
      id: String(index),
      goesBy,
      fullName: payload['ID-LN']?.[index]?.legalName ?? '',
    })),
  );
  const needHelp = names.filter((_, index) => payload['HLT-C']?.[index]?.needsEvacuationAssistance);
  // Leaves out children whose attendance was not taken: they may be at school. So they are on the list below, and have to be
  // counted.
  const elsewhere = (params.notExpected ?? []).filter(
    ({ reason }) => reason !== 'no-record' && reason !== 'not-taken',
  );
  const later = names.flatMap((name, index) => {
    const when = payload['ATT-T']?.[index]?.comesLater;
    return when ? [`${name} (${when})`] : [];
  });
  return (
    <section className="box accountability">
      <h2>Accountability — as of {params.asOf}</h2>
      <p>
        <b>Rally point:</b> {params.rallyPoint ?? '—'}
      </p>
      <p>
        <b>{names.length}</b> expected
        {elsewhere.length > 0 && ` · ${elsewhere.length} not expected`}
      </p>
      {needHelp.length > 0 && <p className="heed">Needs evacuation assistance: {needHelp.join(', ')}</p>}
      {elsewhere.length > 0 && (
        <p>Not expected: {elsewhere.map(({ goesBy, reason }) => `${goesBy} (${reason})`).join(' · ')}</p>
      )}
      {later.length > 0 && (
        <p>
          Expected, but not there at {params.asOf}: {later.join(' · ')}
        </p>
      )}
      <p className="small">
        <i>{params.caption}</i>
      </p>
    </section>
  );
}

function Child({ payload, index }: Pick<Kit, 'payload'> & { index: number }) {
  const goesBy = payload['ID-GN']?.[index]?.goesBy;
  const { status, arrival, comesLater } = payload['ATT-T']?.[index] ?? {};
  const { pickup = [] } = payload['FAM-PD']?.[index] ?? {};
  const home = payload.DIS?.[index]?.text;
  return (
    <li className="face">
      <Photo src={payload['ID-P']?.[index]?.photo} goesBy={goesBy} />
      <div>
        <p>
          <ChildName goesBy={goesBy} legalName={payload['ID-LN']?.[index]?.legalName} />
        </p>
        <p>
          {comesLater ?? status ?? '—'}
          {arrival && !comesLater && ` · arrived ${arrival}`}
        </p>
        <CriticalFlags flags={payload['HLT-C']?.[index]?.flags ?? []} />
        {payload['FAM-X']?.[index]?.custodyOnFile && <p>{CUSTODY}</p>}
        <ul>
          {pickup.length === 0 && <li>No pickup authorizations on file.</li>}
          {pickup.map(({ name, relationship, phones: [phone], status }, at) => (
            <li key={at} className={status === 'not-authorized' ? 'strong barred' : undefined}>
              {status === 'not-authorized' && 'NOT authorized: '}
              <bdi>{name}</bdi>
              {relationship && <small> ({relationship})</small>}
              <Unbroken>{phone?.number}</Unbroken>
            </li>
          ))}
        </ul>
        {home && <p>Goes home: {home}</p>}
      </div>
    </li>
  );
}
