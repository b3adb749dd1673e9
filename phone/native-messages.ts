import type { NativeMessage } from '../src/plugins/native-calls.ts';
import { watchColorScheme } from './color-scheme.ts';
import type { Announcements } from './stand-in-phone.ts';

/** Tells an Android app something. Before the app listens, and on an iPhone, nobody hears it. */
export let tellApp: (message: NativeMessage) => void = () => {};

export const nativeMessages: Announcements['NativeMessage'] = {
  startListening(tell) {
    tellApp = tell;
    watchColorScheme((value) => tell({ target: 'darkModeState', value }));
  },
};
