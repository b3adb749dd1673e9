import { preview } from 'vite';
import type { SampleServerOptions } from '../server/index.ts';
import { localRun } from './local-run-plugin.ts';

/** Where the build for a run on this machine lies: with settings, phone and all. */
export const LOCAL_BUILD = '.cache/preview';

export interface RunningApp {
  /** Address of the app and of its server, without a slash at the end. */
  address: string;
  close(): Promise<void>;
}

/** Serves the app as it was last built, with a sample server of its own, on a free port. */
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
