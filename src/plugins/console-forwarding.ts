import { callNative } from './native-bridge';

/** Android keeps the app's log file itself: what is written to the console goes there. */
export function forwardConsole(): void {
  for (const level of ['log', 'warn', 'error'] as const) {
    console[level] = (...message: unknown[]) => {
      callNative('Logger', 'write', { level, message }).catch(() => {});
    };
  }
}
