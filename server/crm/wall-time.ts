const PARTS = ['year', 'month', 'day', 'hour', 'minute', 'second'] as const;

/**
 * What calendar and clock show at a moment in a time zone, such as "Europe/London". The result has it as UTC. Without a
 * zone, or for an unknown one, it is the server's own.
 */
export function toWallTime(moment: Date, timeZone?: string): Date {
  if (Number.isNaN(moment.getTime())) return moment;
  const parts = new Map(
    getFormat(timeZone)
      .formatToParts(moment)
      .map(({ type, value }) => [type, Number(value)]),
  );
  const [year = 0, month = 1, ...rest] = PARTS.map((part) => parts.get(part));
  return new Date(Date.UTC(year, month - 1, ...rest));
}

function getFormat(timeZone?: string): Intl.DateTimeFormat {
  const options = Object.fromEntries(PARTS.map((part) => [part, 'numeric']));
  try {
    return new Intl.DateTimeFormat('en-US', { ...options, hourCycle: 'h23', timeZone });
  } catch {
    return new Intl.DateTimeFormat('en-US', { ...options, hourCycle: 'h23' });
  }
}
