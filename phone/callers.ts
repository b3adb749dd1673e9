import type { SqlRow } from '../src/plugins/platform-calls.ts';
import { ask } from './dialogs.ts';
import { changeSetting, getSetting, SETTING_CHANGE } from './settings.ts';
import type { Answers } from './stand-in-phone.ts';

/** Somebody calls the phone. Without a number, the caller is one that the phone can name. */
export const INCOMING_CALL = 'phone:incoming-call';

declare global {
  interface WindowEventMap {
    [INCOMING_CALL]: CustomEvent<string>;
  }
}

const DIRECTORY = 'caller-id';

/** Shows the name of callers, if the user allows the app to provide it. */
export function callers(database: Answers['Database']): Answers['CallerId'] {
  window.addEventListener(INCOMING_CALL, ({ detail }) => ring(database, detail.replace(/\D/g, '')));
  let isAllowed = isNamed();
  window.addEventListener(SETTING_CHANGE, () => {
    if (isAllowed === isNamed()) return;
    isAllowed = isNamed();
    // The user does this in the phone's settings and then returns to the app.
    document.dispatchEvent(new Event('resume'));
  });
  return {
    isAvailable: isNamed,
    setDbEncryption: () => false,
    reloadExtension() {},
    openSettings: askForPermission,
    requestPermissions: askForPermission,
  };
}

const isNamed = () => getSetting('callers') === 'named';

async function askForPermission(): Promise<void> {
  const { button } = await ask({
    title: 'Phone',
    message: 'May the app tell who is calling?',
    buttonLabels: ["Don't allow", 'Allow'],
  });
  if (button) changeSetting('callers', button === 2 ? 'named' : 'unnamed');
}

async function ring(database: Answers['Database'], digits: string): Promise<void> {
  const find = async (): Promise<SqlRow | undefined> => {
    await database?.open?.({ name: DIRECTORY });
    const results = await database?.transaction?.(DIRECTORY, [
      {
        sql: `SELECT name, number FROM phones JOIN contacts ON id = contact_id
          WHERE ? = '' OR number = ? ORDER BY RANDOM() LIMIT 1`,
        params: [digits, digits],
      },
    ]);
    return results?.[0]?.[0];
  };
  // Before the first sync there are no callers in the database.
  const caller = isNamed() ? await find().catch(() => undefined) : undefined;
  await ask({
    title: String(caller?.name ?? 'Unknown caller'),
    message: String(caller?.number ?? digits),
    buttonLabels: ['Decline', 'Answer'],
  });
}
