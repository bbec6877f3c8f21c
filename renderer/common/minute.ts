import { useEffect, useState } from 'react';
import { nowIso } from '#shared/time';

/** Today and the minute on the wall, drawn anew when either changes, also after the computer has slept. */
export function useMinute(): { today: string; time: string } {
  const [minute, setMinute] = useState(readMinute);
  useEffect(() => {
    const timer = setInterval(() => setMinute(readMinute), 1000);
    return () => clearInterval(timer);
  }, []);
  const [today = '', time = ''] = minute.split('T');
  return { today, time };
}

const readMinute = () => nowIso().slice(0, 16);
