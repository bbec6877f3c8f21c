import { ListTable } from '../common/list-table';
import type { ShownRow } from './sentences';

/** Lists the documents of the last run, and whether each one arrived. */
export const MadeDocuments = ({ rows }: { rows: readonly ShownRow[] }) =>
  rows.length > 0 && (
    <section className="card">
      <ListTable
        label="What became of each document"
        columns={[
          ['Student', ({ student }) => student],
          ['File', ({ file }) => file],
          ['Size', ({ size }) => size, 'figure'],
          ['Arrived', ({ arrived }) => arrived],
        ]}
        rows={rows}
        keyOf={({ id }) => id}
      />
    </section>
  );
