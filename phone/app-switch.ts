import { once } from 'lodash-es';
import { getSetting } from './settings.ts';

/** Time until the phone's dialog has made room for the app again, in milliseconds. */
const SWITCHING_TIME = 100;

export const tellApp = (name: string) => document.dispatchEvent(new Event(name));

/**
 * Shows one of the phone's own dialogs. On some phones it is a screen of its own, which sends the app to the background.
 * The app then gets the answer before or after it returns.
 */
export async function leaveAppFor<Answer>(showDialog: () => Promise<Answer> | Answer): Promise<Answer> {
  const comeBack = leaveApp();
  const answer = await showDialog();
  await comeBack();
  return answer;
}

/** The browser shows its file chooser itself, so this only adds the events of a phone. */
export function leaveAppForFiles(): void {
  const isChooser = ({ target }: Event) => target instanceof HTMLInputElement && target.type === 'file';
  let comeBack = () => Promise.resolve();
  document.addEventListener('click', (event) => {
    if (isChooser(event)) comeBack = leaveApp();
  });
  for (const name of ['change', 'cancel']) {
    document.addEventListener(name, (event) => isChooser(event) && comeBack(), true);
  }
}

/** The return to the app that is still to come. */
let finishReturn = () => {};

/** Returns a function that brings the app back. It resolves when the app may get the answer. */
function leaveApp(): () => Promise<void> {
  const order = getSetting('dialogs') ?? 'within';
  if (order === 'within') return async () => {};
  const wait = () => new Promise((resolve) => setTimeout(resolve, SWITCHING_TIME));
  // The app always returns from one screen before it leaves for the next.
  finishReturn();
  tellApp('pause');
  return async () => {
    if (order === 'late') {
      tellApp('resume');
      await wait();
      return;
    }
    finishReturn = once(() => {
      tellApp('resume');
      if (order === 'twice') tellApp('resume');
    });
    wait().then(finishReturn);
  };
}
