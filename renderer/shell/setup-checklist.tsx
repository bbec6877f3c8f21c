import { type ChecklistItem, useAppContext } from '../common/app-context';
import { Waiting } from '../common/waiting';
import { requiredLeft } from './setup-items';

/** Lists what has to be set up before the program is useful, and what is worth setting up soon after. */
export function SetupChecklist() {
  const { setup: items } = useAppContext();
  if (!items) return <Waiting>Reading what is set up…</Waiting>;
  const open = requiredLeft(items) > 0;
  const next = items.find(({ done }) => !done);
  const firstIsOpen = next === items.find(({ required }) => !required);
  return (
    <>
      <header className="screen-head">
        <h1>{open ? 'Setting up Orvane' : 'What else you can set up'}</h1>
      </header>
      <p className="hint screen-hint">
        {open
          ? 'Three things and the product works. You can wander off and come back — everything else on the left is open, and any screen you reach early will tell you what it needs.'
          : `Your class is set up. Nothing below is needed to teach with Orvane${firstIsOpen ? ', and the first one is the one worth doing today' : ''}.`}
      </p>
      <div className="beside">
        <section className="card">
          <h2>{open ? 'Needed before you can start' : 'Set up'}</h2>
          <Items items={items.filter((item) => item.required)} next={next} />
        </section>
        <section className="card">
          <h2>Worth doing</h2>
          <Items items={items.filter((item) => !item.required)} next={next} />
        </section>
      </div>
    </>
  );
}

function Items({ items, next }: { items: ChecklistItem[]; next: ChecklistItem | undefined }) {
  return (
    <ul className="rows">
      {items.map((item) => (
        <SetupItem key={item.id} item={item} isNext={item === next} />
      ))}
    </ul>
  );
}

function SetupItem({ item, isNext }: { item: ChecklistItem; isNext: boolean }) {
  const { goTo } = useAppContext();
  return (
    <li className={item.done ? 'setup-item done' : 'setup-item'}>
      <span aria-hidden="true">{item.done ? '✓' : '○'}</span>
      <div>
        <button
          type="button"
          className={item.done ? 'link' : isNext ? 'btn main' : 'btn'}
          aria-label={`${item.done ? 'Done' : 'Not done'} · ${item.title}`}
          onClick={() => goTo(item.screen, item.focus)}
        >
          {item.title}
        </button>
        <p className="hint">{item.why}</p>
      </div>
    </li>
  );
}
