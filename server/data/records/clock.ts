const DAY = 24 * 60 * 60 * 1000;

/** Dates around the present. Days are counted from today: -1 is yesterday. */
export class Clock {
  readonly now: Date;
  readonly #midnight: number;

  constructor(now: Date) {
    this.now = now;
    this.#midnight = Math.floor(now.getTime() / DAY) * DAY;
  }

  /** A day as dates are kept: "2026-05-31". */
  day(days: number): string {
    return new Date(this.#midnight + days * DAY).toISOString().slice(0, 10);
  }

  /** A moment of a day as moments are kept: "2026-05-31T09:30:00Z". */
  moment(days: number, hour: number, minute = 0): string {
    const time = this.#midnight + days * DAY + (hour * 60 + minute) * 60 * 1000;
    return `${new Date(time).toISOString().slice(0, 19)}Z`;
  }

  /** A moment in the past: a day's working hours, or just now when they are still to come. */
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
    return new Date(this.#midnight + days * DAY).getUTCDay();
  }

  /** The same day, or the Monday after when it falls on a weekend. */
  workday(days: number): number {
    const daysToMonday: Record<number, number> = { 0: 1, 6: 2 };
    return days + (daysToMonday[this.weekday(days)] ?? 0);
  }
}
