/** A quarter, this year or the time ahead, as a number of months or a name. */
const NAMED: Record<string, number> = { current: 0, next: 3, year: 12 };

const toDay = (date: Date) => date.toISOString().slice(0, 10);

/** Returns the first and last day of the period in which deals should close. */
export function getClosingPeriod(duration: unknown, today = new Date()): { begin: string; end: string } {
  const months = NAMED[String(duration)] ?? (Number.parseInt(String(duration), 10) || 0);
  const [year, month] = [today.getFullYear(), today.getMonth()];
  // Format the days in UTC so that no time zone shifts them.
  if (months === 12) return { begin: `${year}-01-01`, end: `${year}-12-31` };
  const start = 3 * Math.floor(month / 3) + months;
  return {
    begin: toDay(new Date(Date.UTC(year, start, 1))),
    end: toDay(new Date(Date.UTC(year, start + 3, 0))),
  };
}
