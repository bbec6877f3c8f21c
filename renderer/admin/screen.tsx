import './admin.css';
import { useState } from 'react';
import { ScreenWithoutYear, useYearAndClass } from '../common/classes';
import { staysInSight } from '../common/focus';
import { Notice, StatusLine } from '../common/notice';
import { useStatusMessage } from '../common/status-message';
import { TabPanels, Tabs } from '../common/tabs';
import { MoneyTab } from './money-tab';
import { PdTab } from './pd-tab';
import type { TabProps } from './tab-props';
import { TodoTab } from './todo-tab';

const TABS = [
  { key: 'todo', label: 'To do' },
  { key: 'money', label: 'Money' },
  { key: 'pd', label: 'PD hours' },
] as const;

/** The teacher's own to-dos, the money that she collects, and her hours of professional development. */
export function Admin() {
  const where = useYearAndClass();
  const [chosen, setChosen] = useState<(typeof TABS)[number]['key']>('todo');
  const { told, sayDone, tell } = useStatusMessage(chosen);
  const [failedRead, setFailedRead] = useState<string | null>(null);
  const [head, setHead] = useState<HTMLElement | null>(null);
  if (!where.year) return <ScreenWithoutYear name="Admin" from={where} />;

  const desk: TabProps = {
    yearId: where.year.id,
    classes: where.classes,
    onDone: sayDone,
    onDelivered: tell,
    onFailedRead: setFailedRead,
    head,
  };
  const error = where.error ?? failedRead;
  return (
    <div className="stack">
      <div ref={chosen === 'money' ? staysInSight : undefined}>
        <header className="screen-head">
          <h1>Admin</h1>
        </header>
        <div className="stack" ref={setHead}>
          <p className="hint">
            Your list, your money tin, your hours. Nothing on this screen is a student record.
          </p>
          {error && <Notice kind="error">{error}</Notice>}
          <Tabs label="Admin" tabs={TABS} chosen={chosen} onChoose={setChosen} />
        </div>
      </div>
      <StatusLine sentence={told} />
      <TabPanels
        tabs={TABS}
        chosen={chosen}
        shown={{ todo: <TodoTab {...desk} />, money: <MoneyTab {...desk} />, pd: <PdTab {...desk} /> }}
      />
    </div>
  );
}
