export interface DesktopSession {
  env: NodeJS.ProcessEnv;
  end(): Promise<void>;
}

export function startDesktopSession(
  password: string | undefined,
  options?: { env?: NodeJS.ProcessEnv; display?: boolean },
): Promise<DesktopSession | undefined>;
