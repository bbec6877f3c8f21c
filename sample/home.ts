import { resolvePaths } from '../main/shell/data-root';
import { acknowledgeCard, createInstallation } from '../main/shell/first-run';
import { state } from '../main/state';
import { platform } from '../platform';
import { setClock } from './clock';
import { fillWithSample, nowIn } from './fill';
import type { Size } from './sample';

/** Sets up the program in its data folder, without a window, and adds the sample. Then prints the current time in it. */

const size = process.argv[2] as Size | undefined;
const now = nowIn(size);
setClock(now);
state.platform = platform;
if (!resolvePaths(platform.app)) throw new Error(state.blockedReason);
await createInstallation({
  passphrase: 'a window seat by the radiator',
  teacherName: 'Ms. Okonkwo',
  schoolName: 'Maple Street Elementary School',
});
acknowledgeCard({ acknowledged: true, withoutPrinting: true });
fillWithSample({ size });
state.db?.close();
process.stdout.write(`${now}\n`, () => process.exit(0));
