import './admin.css';
import { useState } from 'react';
import { ScreenWithoutYear, useYearAndClass } from '../common/classes';
import { Answer, Notice } from '../common/notice';
import { Tabs } from '../common/tabs';
import type { Desk } from './desk';
import { MoneyTab } from './money-tab';
import { PdTab } from './pd-tab';
import { TodoTab } from './todo-tab';

const TABS = [
  { key: 'todo', label: 'To do', Tab: TodoTab },
  { key: 'money', label: 'Money', Tab: MoneyTab },
  { key: 'pd', label: 'PD hours', Tab: PdTab },
] as const;

/** The teacher's own desk. */
export function Admin() {
  const where = useYearAndClass();
  const [chosen, setChosen] = useState<(typeof TABS)[number]['key']>('todo');
  const [done, setDone] = useState<string | null>(null);
  const [failedRead, setFailedRead] = useState<string | null>(null);
  if (!where.year) return <ScreenWithoutYear name="Admin" from={where} />;

  const desk: Desk = {
    yearId: where.year.id,
    classes: where.classes,
    onDone: setDone,
    onFailedRead: setFailedRead,
  };
  const error = where.error ?? failedRead;
  return (
    <>
      <header className="screen-head">
        <h1>Admin</h1>
      </header>
      <div className="stack">
        <p className="hint">
          Your list, your money tin, your hours. Nothing on this screen is a student record.
        </p>
        {error && <Notice kind="error">{error}</Notice>}
        {done && (
          <div className="answer">
            <Answer sentence={done} />
          </div>
        )}
        <Tabs label="Admin" tabs={TABS} chosen={chosen} onChoose={setChosen} />
        {TABS.map(
          ({ key, label, Tab }) =>
            key === chosen && (
              <div key={key} className="stack" role="tabpanel" aria-label={label}>
                <Tab {...desk} />
              </div>
            ),
        )}
      </div>
    </>
  );
}
