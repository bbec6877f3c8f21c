import { useEffect, useRef } from 'react';
import { Notice } from '../common/notice';

/** What the last action answered, at the top of the screen. It comes into sight from wherever she pressed. */
export function Answer({ sentence }: { sentence: string | null }) {
  const place = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (sentence !== null) place.current?.scrollIntoView({ block: 'nearest' });
  }, [sentence]);
  return (
    sentence !== null && (
      <div ref={place}>
        <Notice>{sentence}</Notice>
      </div>
    )
  );
}
