import { spawn } from 'node:child_process';
import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

export interface Outcome {
  /** Null when the program could not be started. */
  code: number | null;
  output: string;
  complaint: string;
}

/** Runs a program and waits until it ends. The arguments never pass through a shell. */
export function run(
  command: string,
  args: string[],
  { input, signal }: { input?: Uint8Array; signal?: AbortSignal } = {},
): Promise<Outcome> {
  return new Promise((resolve) => {
    const child = spawn(command, args, {
      env: { ...process.env, LC_ALL: 'C.UTF-8' },
      stdio: [input ? 'pipe' : 'ignore', 'pipe', 'pipe'],
      signal,
    });
    const output: Buffer[] = [];
    const complaint: Buffer[] = [];
    child.stdout?.on('data', (chunk: Buffer) => output.push(chunk));
    child.stderr?.on('data', (chunk: Buffer) => complaint.push(chunk));
    child.on('error', (error) => resolve({ code: null, output: '', complaint: error.message }));
    child.on('close', (code) =>
      resolve({
        code: code ?? 1,
        output: Buffer.concat(output).toString(),
        complaint: Buffer.concat(complaint).toString().trim(),
      }),
    );
    // A program may end without reading its input. That is no error: only its exit code counts.
    child.stdin?.on('error', () => {});
    child.stdin?.end(input);
  });
}

export function isInstalled(command: string): boolean {
  return (process.env.PATH ?? '').split(delimiter).some((folder) => {
    try {
      accessSync(join(folder, command), constants.X_OK);
      return true;
    } catch {
      return false;
    }
  });
}
