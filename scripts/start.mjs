// `npm start`: prepares the machine, builds, and opens Orvane.
import { spawn } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { prepareMachine } from './machine.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));
prepareMachine(root);

const { buildProgram } = await import('./build.mjs');
await buildProgram();

const { hasDesktop, runWithoutDesktop } = await import('./session.mjs');
const program = [
  process.execPath,
  '--enable-source-maps',
  fileURLToPath(new URL('../dist/main.js', import.meta.url)),
];

if (hasDesktop()) {
  const child = spawn(program[0], program.slice(1), { stdio: 'inherit' });
  for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => child.kill(signal));
  child.on('exit', (code) => process.exit(code ?? 1));
} else {
  process.exit(await runWithoutDesktop(program));
}
