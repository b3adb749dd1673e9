/** Creates dates relative to now, in local time. Days are counted from today: -1 is yesterday. */
export class Clock {
  readonly now: Date;
  readonly #today: [year: number, month: number, day: number];

  constructor(now: Date) {
    this.now = now;
    this.#today = [now.getFullYear(), now.getMonth(), now.getDate()];
  }

  /** A day in the format of records: "2026-05-31". */
  day(days: number): string {
    return this.#midnight(days).toISOString().slice(0, 10);
  }

  /** A time on a day, in the format of records: "2026-05-31T09:30:00Z". */
  moment(days: number, hour: number, minute = 0): string {
    const [year, month, day] = this.#today;
    return `${new Date(year, month, day + days, hour, minute).toISOString().slice(0, 19)}Z`;
  }

  /** A time in the past: in a day's working hours, or just now if these aren't over yet. */
  past(daysAgo: number, hour: number, minute = 0): string {
    const moment = this.moment(-daysAgo, hour, minute);
    const latest = `${this.now.toISOString().slice(0, 19)}Z`;
    return moment < latest ? moment : latest;
  }

  isPast(moment: string): boolean {
    return Date.parse(moment) < this.now.getTime();
  }

  /** The day of the week, from 0 for Sunday to 6 for Saturday. */
  weekday(days: number): number {
    return this.#midnight(days).getUTCDay();
  }

  /** The same day, or the following Monday if it is on a weekend. */
  workday(days: number): number {
    const daysToMonday: Record<number, number> = { 0: 1, 6: 2 };
    return days + (daysToMonday[this.weekday(days)] ?? 0);
  }

  /** The day after this number of working days; a week has 5. */
  addWorkdays(count: number): number {
    const start = this.workday(0);
    const weekends = Math.floor((this.weekday(start) - 1 + count) / 5);
    return start + count + 2 * weekends;
  }

  /** Days have no time zone, so they are calculated in UTC. */
  #midnight(days: number): Date {
    const [year, month, day] = this.#today;
    return new Date(Date.UTC(year, month, day + days));
  }
}
