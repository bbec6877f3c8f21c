import { Component, type ReactNode } from 'react';
import { Disclosure } from '../common/disclosure';
import { errorMessage } from '../common/press';

/** If a component fails while it renders, shows a calm message in its place. */
export class ScreenBoundary extends Component<{ children: ReactNode }, { stopped: string | null }> {
  override state = { stopped: null };

  static getDerivedStateFromError(failure: unknown) {
    return { stopped: errorMessage(failure) };
  }

  override render() {
    const { stopped } = this.state;
    if (stopped === null) return this.props.children;
    return <ScreenStopped detail={stopped} onAgain={() => this.setState({ stopped: null })} />;
  }
}

function ScreenStopped({ detail, onAgain }: { detail: string; onAgain: () => void }) {
  return (
    <section className="card stopped" role="alert" aria-label="This screen stopped">
      <h1>This screen stopped part-way through drawing.</h1>
      <p>
        <b>Your records are safe.</b> They are kept in a file on this computer, and the part of Orvane that
        writes to it is still running. Nothing has been lost from it, and nothing has been changed by this.
      </p>
      <p>
        What went is the drawing of this one screen. The rest of Orvane is still there — every other screen is
        one click away in the list on the left.
      </p>
      <p>
        The one thing to check: if you were typing into a box and had not moved off it yet, that last entry
        did not get as far as being saved. Type it again once you are back.
      </p>
      <div className="toolbar">
        <button type="button" className="btn main" onClick={onAgain}>
          Open this screen again
        </button>
        <button type="button" className="btn" onClick={() => location.reload()}>
          Start Orvane over
        </button>
      </div>
      {detail && (
        <Disclosure title="What the screen said went wrong">
          <p className="hint">{detail}</p>
        </Disclosure>
      )}
    </section>
  );
}
