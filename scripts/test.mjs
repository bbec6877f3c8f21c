// `npm test`: prepares the machine and runs everything: types, lint, unit tests and the running program.
// `npm test -- roster` runs only the test files whose path contains "roster".
import { spawn } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { prepareMachine } from './machine.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));
const filters = process.argv.slice(2);
prepareMachine(root, { forTests: true });

const bin = (name) => join(root, 'node_modules/.bin', name);
const results = join(root, 'node_modules/.cache/test-results.json');

function succeeds(command, ...args) {
  return new Promise((resolve) => {
    const child = spawn(command, args, { cwd: root, stdio: 'inherit' });
    child.on('exit', (code) => resolve(code === 0));
  });
}

const checks = filters.length > 0 ? [] : [succeeds(bin('tsc')), succeeds(bin('biome'), 'check')];
const checked = await Promise.all(checks);
const tested = await succeeds(
  bin('vitest'),
  'run',
  ...filters,
  '--reporter=default',
  '--reporter=json',
  `--outputFile.json=${results}`,
);

const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(results, 'utf8'));
console.log(`Tests: ${numPassedTests} passed, ${numFailedTests} failed`);
if (checked.includes(false)) console.error('The types or the lint rules are not satisfied; see above.');
process.exit(tested && !checked.includes(false) ? 0 : 1);
