import type { NativeMessage } from '../src/plugins/native-calls.ts';
import { watchColorScheme } from './color-scheme.ts';
import type { Announcements } from './stand-in-phone.ts';

/** Sends a message to an Android app. Does nothing before the app listens, and on an iPhone. */
export let tellApp: (message: NativeMessage) => void = () => {};

export const nativeMessages: Announcements['NativeMessage'] = {
  startListening(tell) {
    tellApp = tell;
    watchColorScheme((value) => tell({ target: 'darkModeState', value }));
  },
};
