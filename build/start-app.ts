import { preview } from 'vite';
import type { SampleServerOptions } from '../server/index.ts';
import { localRun } from './local-run-plugin.ts';

/** The folder of the build for local runs, which includes settings and the stand-in phone. */
export const LOCAL_BUILD = '.cache/preview';

export interface RunningApp {
  /** Address of the app and of its server, without a slash at the end. */
  address: string;
  close(): Promise<void>;
}

/** Serves the last build of the app with its own sample server, on a free port. */
export async function startApp(server: SampleServerOptions = {}): Promise<RunningApp> {
  const running = await preview({
    configFile: false,
    plugins: [localRun({ server })],
    build: { outDir: LOCAL_BUILD },
    preview: { port: 0 },
  });
  const [address = ''] = running.resolvedUrls?.local ?? [];
  return { address: address.replace(/\/$/, ''), close: () => running.close() };
}
