import { leaveAppFor } from './app-switch.ts';
import { ask } from './dialogs.ts';
import { getSetting } from './settings.ts';
import type { Answers } from './stand-in-phone.ts';

const RECOGNISED = 1;
const NOT_RECOGNISED = 2;
const ENROLLED = 3;
const NOT_ENROLLED = 4;

/** Recognizes the user's finger or face, or refuses it, depending on the phone's settings. */
export const biometry: Answers['LocalSecurityPlugin'] = {
  isTouchIdEnrolled: () => (getSetting('user') === 'unknown' ? NOT_ENROLLED : ENROLLED),
  async authenticate(subtitle) {
    const user = getSetting('user') ?? 'ask';
    const isRecognised =
      user === 'ask' ? await showSensor(subtitle) : await leaveAppFor(() => user === 'recognised');
    return isRecognised ? RECOGNISED : NOT_RECOGNISED;
  },
};

async function showSensor(message: string): Promise<boolean> {
  const { button } = await ask({ title: 'Is it you?', message, buttonLabels: ['No', 'Yes'] });
  return button === 2;
}
