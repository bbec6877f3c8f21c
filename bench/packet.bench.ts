/*
 * Times a whole packet against single documents, both made by one print engine on one sample
 * database. The packet runs first in each round and notes its number of pages, which decides how
 * many one-word documents follow. The middle time of each side becomes the figure.
 */
import { performance } from 'node:perf_hooks';
import { fileURLToPath } from 'node:url';
import { sql } from '../main/db/sql';
import { PrintEngine } from '../main/print/engine';
import { openRealPaper } from '../main/print/testing/window';
import { state } from '../main/state';
import { buildPacket } from '../main/subfolder/packet';
import { openSample } from '../sample';
import { type Figure, middle } from './figure';

const ROUNDS = 5;
const ONE_WORD = { templateId: 'group-print', payload: {}, params: { setLabel: 'Substitute' } };

/** Measures a substitute's packet for a class of 35. The yardstick is as many documents of one word. */
export default async function packet(): Promise<Figure[]> {
  const { db, close } = openSample({ size: 'measuring' });
  const paper = openRealPaper(fileURLToPath(new URL('../..', import.meta.url)));
  const engine = new PrintEngine(paper.needs);
  // The first section in the sort order is the class that the packet is made for.
  const room = sql<{ sectionId: string; yearId: string }>(
    db,
    'SELECT id AS sectionId, year_id AS yearId FROM section ORDER BY sort LIMIT 1',
  ).get() as { sectionId: string; yearId: string };
  const timed = async (work: () => Promise<unknown>) => {
    const start = performance.now();
    await work();
    return performance.now() - start;
  };

  // Written by `make` and read by `makeBare`, so a packet has to be made before the bare
  // documents. At 0, `makeBare` would print nothing.
  let pages = 0;
  const [whole, bare]: [number[], number[]] = [[], []];
  const make = async () => {
    const made = await buildPacket(db, state.blobs, engine, { ...room, destination: 'preview' });
    pages = made.pages.length;
  };
  const makeBare = async () => {
    for (let page = 0; page < pages; page += 1) await engine.renderAndDeliver(ONE_WORD, { kind: 'preview' });
  };
  // This packet is not timed, so that work done only the first time stays out of the figures.
  await make();
  for (let round = 0; round < ROUNDS; round += 1) {
    whole.push(await timed(make));
    // Both sides run in the same round, so a slow spell of the computer tends to touch both.
    bare.push(await timed(makeBare));
  }
  await paper.close();
  close();
  return [
    {
      what: `A substitute’s packet of ${pages} pages`,
      value: middle(whole),
      yardstick: { what: 'as many documents of one word', value: middle(bare) },
      mark: { times: 1.25 },
    },
  ];
}
