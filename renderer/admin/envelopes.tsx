import type { Deposit } from '#shared/admin/replies';
import { formatCents } from '#shared/text/money';
import { Disclosure } from '../common/disclosure';
import { DocumentExit } from '../common/document-exit';
import { EmptyState } from '../common/empty-state';
import { RecordRow } from '../common/record-row';
import type { TabProps } from './tab-props';

/** Lists the envelopes with money that went to the school office this year, from all collections. */
export function Envelopes({
  deposits,
  onDelivered,
}: { deposits: Deposit[] } & Pick<TabProps, 'onDelivered'>) {
  return (
    <Disclosure title={`Envelopes already sent (${deposits.length})`}>
      {deposits.length === 0 && (
        <EmptyState
          kind="allClear"
          message="Nothing has gone down to the office yet."
          detail="Each envelope you record appears here with its date and what was in it."
        />
      )}
      <ul className="rows">
        {deposits.map(({ id, depositedOn, totalCents, items, note }) => (
          <RecordRow
            key={id}
            about={
              <>
                <p>
                  <b>{depositedOn}</b> · {formatCents(totalCents)} ·{' '}
                  {items.filter(({ role }) => role === 'payment').length} payment(s)
                </p>
                {note && <p className="hint">{note}</p>}
              </>
            }
          >
            <DocumentExit
              what="the record"
              templateId="deposit-record"
              params={{ depositId: id }}
              saveAriaLabel={`Save the record for ${depositedOn} as a PDF…`}
              printAriaLabel={`Print the record for ${depositedOn} to a printer…`}
              onDelivered={onDelivered}
            />
          </RecordRow>
        ))}
      </ul>
    </Disclosure>
  );
}
