import dayjs, { type ConfigType } from 'dayjs';

const POLL_INTERVAL = 50;

/** How long before the last known time a request for changes starts, in milliseconds. */
const CHANGES_OVERLAP = 60_000;

/**
 * The time as text, for the server and the device's database. Defaults to now. The texts sort by time, even if only
 * some have milliseconds, because "+" sorts before ".".
 */
export function getTimestamp(moment?: ConfigType, { msecPrecision = false } = {}): string {
  const text = dayjs(moment).toDate().toISOString();
  return `${text.slice(0, msecPrecision ? 23 : 19)}+00:00`;
}

/**
 * The start of a request for the changes since a time that the server has told. It is earlier than that time: the server
 * may write a change later than its date says. The server chooses the format of its time. Without a time zone, only the
 * server knows which moment it means, so that time stays as it is.
 */
export function getChangesStart(serverTime: string): string {
  const time = /(z|[+-]\d\d:?\d\d)$/i.test(serverTime) ? Date.parse(serverTime) : Number.NaN;
  return Number.isNaN(time) ? serverTime : getTimestamp(time - CHANGES_OVERLAP);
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
