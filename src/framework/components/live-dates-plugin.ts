/*
 * Adds two entry points to jQuery that both forward to the same `dates` object: a static one for
 * its shared timer, and a collection method that starts, ends or queries tracking.
 */
import $ from 'jquery';
import { isString } from 'lodash-es';
import type { LiveDateOptions, LiveRelativeDates } from './live-relative-dates';

/** Adds the live dates to the DOM library, where extensions expect them: `$('time').liverelativedate('add')`. */
export function publishLiveDates(dates: LiveRelativeDates): void {
  $.extend({
    liverelativedate: {
      update: ($elements?: JQuery) => dates.update($elements?.get()),
      pause: () => dates.pause(),
      resume: () => dates.resume(),
      // A timeout that is already running keeps its old delay.
      interval(milliseconds = dates.interval): number {
        dates.interval = milliseconds;
        return milliseconds;
      },
    },
  });
  $.fn.extend({
    liverelativedate(
      this: JQuery,
      action?: string | LiveDateOptions,
      options = isString(action) ? {} : action,
    ) {
      if (action === 'isLiveRelativeDate') {
        return this.get().every((element) => dates.isLiveRelativeDate(element));
      }
      // Other strings, such as 'add', also start tracking, with empty options.
      if (action === 'destroy') dates.destroy(this.get());
      else dates.add(this.get(), options);
      return this;
    },
  });
}
