import { callNative } from './native-bridge';

/** On Android, the phone writes everything from the console to the app's log file. */
export function forwardConsole(): void {
  for (const level of ['log', 'warn', 'error'] as const) {
    console[level] = (...message: unknown[]) => {
      callNative('Logger', 'write', { level, message }).catch(() => {});
    };
  }
}
