import type { Size } from '../sample/sample';

export function makeSampleHome(size: Size, env: NodeJS.ProcessEnv): Promise<string>;
