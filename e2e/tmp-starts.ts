import { startProgram } from './harness';

const n = Number(process.argv[2] ?? 10);
const par = Number(process.argv[3] ?? 1);
let ok = 0,
  bad = 0;
const errors: string[] = [];
const times: number[] = [];
await Promise.all(
  Array.from({ length: par }, async () => {
    for (let i = 0; i < n; i += 1) {
      const t = Date.now();
      try {
        const p = await startProgram({ env: process.env.LOSE ? { LOSE: process.env.LOSE } : {} });
        await p.page.getByRole('heading', { level: 1 }).waitFor();
        ok += 1;
        console.log(p.output());
        times.push(Date.now() - t);
        await p.quit();
      } catch (e) {
        bad += 1;
        errors.push(
          String((e as Error).message).slice(0, 300) +
            ' | ' +
            String((e as any).cause?.message ?? '').slice(0, 200),
        );
      }
    }
  }),
);
console.log({ ok, bad, mid: times.sort((a, b) => a - b)[times.length >> 1] });
console.log([...new Set(errors)].join('\n---\n'));
process.exit(0);
