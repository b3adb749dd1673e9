import { generateUUID } from '../src/framework/utils/uuid.ts';
import type { PhonePlatform } from './device.ts';
import { ask } from './dialogs.ts';
import { tellApp } from './native-messages.ts';
import type { Answers } from './stand-in-phone.ts';

declare global {
  interface Window {
    /** The callback through which an iPhone reports its calls. */
    callStateChanged?(calls: string): void;
  }
}

/** Makes no real call: shows a dialog instead, and reports the state of the call to the app. */
export function telephone(platform: PhonePlatform): Answers['PhoneDialer'] {
  const report = (id: string, state: string) => {
    const calls = [{ id, state }];
    if (platform === 'android') tellApp({ target: 'telephony', calls });
    else window.callStateChanged?.(JSON.stringify(calls));
  };
  return {
    async call(phoneNumber) {
      const id = generateUUID();
      report(id, 'DIALING');
      report(id, 'CONNECTED');
      await ask({ title: 'Calling', message: phoneNumber, buttonLabels: ['Hang up'] });
      report(id, 'IDLE');
    },
  };
}
