import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';

/** A printer named Office, by the door, that keeps what it is sent. Its `path` puts it before the computer's own. */
export function installPrinter() {
  const folder = mkdtempSync(join(tmpdir(), 'orvane-printer-'));
  const install = (program: string, script: string) => {
    writeFileSync(join(folder, program), `#!/bin/sh\n${script}\n`);
    chmodSync(join(folder, program), 0o755);
  };
  install('lpstat', 'printf "printer Office is idle.\\n\\tDescription: By the door\\n"');
  install('lp', `printf "%s\\n" "$@" > ${folder}/order; cat > ${folder}/paper.pdf`);
  return {
    path: folder + delimiter + process.env.PATH,
    /** What the last job was ordered with. */
    order: () => readFileSync(join(folder, 'order'), 'utf8').split('\n').slice(0, -1),
    paper: () => readFileSync(join(folder, 'paper.pdf')),
    remove: () => rmSync(folder, { recursive: true }),
  };
}
