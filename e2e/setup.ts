import { builtProgram } from '../scripts/testing/ask';
import { keepPicturesOfFailures } from '../scripts/testing/failures';
import { mainWindows } from './harness';

await builtProgram();
keepPicturesOfFailures(() => mainWindows);
