import dayjs, { type ConfigType } from 'dayjs';

const POLL_INTERVAL = 50;

/**
 * The time as text, for the server and the device's database. Defaults to now. The texts sort by time, even if only
 * some have milliseconds, because "+" sorts before ".".
 */
export function getTimestamp(moment?: ConfigType, { msecPrecision = false } = {}): string {
  const text = dayjs(moment).toDate().toISOString();
  return `${text.slice(0, msecPrecision ? 23 : 19)}+00:00`;
}

/** Calls back once, as soon as the condition is true. Returns a function that cancels this. */
export function doWhen(condition: () => boolean, callback: () => void): () => void {
  if (condition()) {
    callback();
    return () => {};
  }
  const timer = setInterval(() => {
    if (!condition()) return;
    clearInterval(timer);
    callback();
  }, POLL_INTERVAL);
  return () => clearInterval(timer);
}
