import { useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import { useLoad } from '../common/load';

/** The smallest screen that uses `useLoad`: a choice of two classes, and the students of the chosen one. */
export function Loading() {
  const [sectionId, choose] = useState<string | null>(null);
  const { data, error, loading, reload } = useLoad(IPC.rosterList, sectionId === null ? null : { sectionId });
  return (
    <>
      {['a', 'b'].map((id) => (
        <button type="button" key={id} onClick={() => choose(id)}>
          {id}
        </button>
      ))}
      <button type="button" onClick={reload}>
        again
      </button>
      <output>{JSON.stringify({ data, error, loading })}</output>
    </>
  );
}
