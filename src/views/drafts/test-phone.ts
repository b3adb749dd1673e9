import { openMemoryDatabase } from '../../../phone/memory-database';
import { readSetting, writeSettings } from '../../app/stores/general-settings';
import type { FaultyNetwork } from '../../framework/api/test-faulty-network';
import { app } from '../../framework/app';
import { createFileStore } from '../../offline/storage/test-storage';
import type { Area } from '../../ui/areas/area';
import { startAgain, startWithServer } from '../edit/test-server-form';
import { DraftStore } from './draft-store';
import { FormDrafts } from './form-drafts';

const { files, ...fileStore } = createFileStore();
const database = await openMemoryDatabase();
let areas: Area[] = [];
/** Ends with the app. The phone may only answer some more requests. */
let running = { requestsLeft: Infinity };

export { fileStore, files };

/** Lets the app keep its drafts on a phone. */
function useDevice(): void {
  const run = { requestsLeft: Infinity };
  running = run;
  const transaction: typeof database.transaction = async (statements) => {
    run.requestsLeft -= 1;
    if (run.requestsLeft < 0) throw new Error('The app has ended.');
    return database.transaction(statements);
  };
  const open = async () => Object.assign(Object.create(database), { transaction });
  app.augment('drafts', new FormDrafts(new DraftStore(open, fileStore)), true);
}

/** Signs Max in with a sample server of the test's own, on a phone without drafts. */
export async function startOnPhone(name: string, ...used: Area[]): Promise<FaultyNetwork> {
  areas = used;
  await database.transaction([{ sql: 'DROP TABLE IF EXISTS drafts' }]);
  files.clear();
  const network = await startWithServer(name, ...areas);
  useDevice();
  app.user.set({ id: 'max' });
  return network;
}

/** From now on, the phone only answers so many requests of the app. */
export function limitRequests(requestsLeft: number): void {
  running.requestsLeft = requestsLeft;
}

/** The phone closes the app, and somebody starts it again. `signIn` is what happens before the first screen. */
export async function restart(id = 'max', signIn = async () => app.drafts?.comeBack()): Promise<void> {
  const hasDrafts = readSetting('hasDrafts');
  running.requestsLeft = 0;
  app.router.stop();
  history.replaceState(null, '', '#');
  await startAgain(...areas);
  app.alert.init();
  useDevice();
  app.user.set({ id });
  writeSettings({ hasDrafts });
  await signIn();
  app.router.start();
}

/** The app goes to the background. */
export async function pause(): Promise<void> {
  app.drafts?.onAppPause();
  await app.drafts?.write();
}

export const readDevice = async (): Promise<string> =>
  JSON.stringify(await database.transaction([{ sql: 'SELECT * FROM drafts' }]));
