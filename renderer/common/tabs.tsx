import { Activity, type KeyboardEvent, type ReactNode, useRef } from 'react';

interface TabsProps<Key extends string> {
  /** What the tabs choose, for a screen reader. */
  label: string;
  tabs: readonly { key: Key; label: string }[];
  chosen: Key;
  onChoose: (key: Key) => void;
}

export const tabId = (key: string) => `tab-${key}`;

/** Tabs that choose what is shown. The arrow keys move from tab to tab. */
export function Tabs<Key extends string>(props: TabsProps<Key>) {
  return <TabList {...props} className="tabs" />;
}

/** Buttons that choose how the same content is shown, such as by week or by month. */
export function Segments<Key extends string>(props: TabsProps<Key>) {
  return <TabList {...props} className="segments" />;
}

interface TabPanelsProps<Key extends string> extends Pick<TabsProps<Key>, 'tabs' | 'chosen'> {
  shown: Readonly<Record<Key, ReactNode>>;
}

/**
 * The content of each tab, rendered when the tab is first chosen. A hidden tab keeps what was typed into it. When it is
 * shown again, its effects run again, so it loads new data.
 */
export function TabPanels<Key extends string>({ tabs, chosen, shown }: TabPanelsProps<Key>) {
  const drawn = useRef(new Set<Key>()).current.add(chosen);
  const panels = tabs.filter(({ key }) => drawn.has(key));
  return panels.map(({ key, label }) => (
    <Activity key={key} mode={key === chosen ? 'visible' : 'hidden'}>
      <div className="stack" role="tabpanel" aria-label={label} data-shown-by={tabId(key)}>
        {shown[key]}
      </div>
    </Activity>
  ));
}

function TabList<Key extends string>({
  label,
  tabs,
  chosen,
  onChoose,
  className,
}: TabsProps<Key> & { className: string }) {
  const onKeyDown = (event: KeyboardEvent<HTMLDivElement>) => {
    const at = tabs.findIndex((tab) => tab.key === chosen);
    const to = {
      ArrowRight: (at + 1) % tabs.length,
      ArrowLeft: (at - 1 + tabs.length) % tabs.length,
      Home: 0,
      End: tabs.length - 1,
    }[event.key];
    const next = to === undefined ? undefined : tabs[to];
    if (to === undefined || !next) return;
    event.preventDefault();
    onChoose(next.key);
    (event.currentTarget.children[to] as HTMLElement).focus();
  };

  return (
    <div className={className} role="tablist" aria-label={label} onKeyDown={onKeyDown}>
      {tabs.map((tab) => (
        <button
          key={tab.key}
          id={tabId(tab.key)}
          type="button"
          role="tab"
          aria-selected={tab.key === chosen}
          tabIndex={tab.key === chosen ? 0 : -1}
          onClick={() => onChoose(tab.key)}
        >
          {tab.label}
        </button>
      ))}
    </div>
  );
}
