import { difference, isEmpty, isMatch } from 'lodash-es';
import { ServerAnswers } from '../../app/field-rules/server-answers';
import { findUsualStart, hasOtherDays } from '../../app/utils/profile-days';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { UnsavedForm } from '../edit/unsaved-form';
import { keepDays, nameEventDays } from './recurrence-rule';

/**
 * The server repeats a series from the start of its first event, on the days of the user's profile. The same rule can mean other
 * days than those of the events if somebody has moved only the first one, or if the profile has got another time zone. This
 * fits the rule to the events.
 */
export class FittedRule {
  #values: Attributes = {};

  /**
   * `followStart` moves the rule from the given start to that which the user has chosen meanwhile. A save waits until the record
   * has the rule.
   */
  fit(unsaved: UnsavedForm, later: Promise<TarvoBean[]>, followStart: (former: unknown) => void): void {
    ServerAnswers.of(unsaved.record).wait('series', later, (others) =>
      this.#fit(unsaved, others, followStart),
    );
  }

  #fit(unsaved: UnsavedForm, others: TarvoBean[], followStart: (former: unknown) => void): void {
    const { record, stored } = unsaved;
    const { date_start: start } = stored ?? {};
    if (!stored || !start) return;
    const starts = [start, ...others.map((event) => event.get('date_start'))];
    const usual = findUsualStart(starts);
    const named = others.length ? nameEventDays({ ...stored, date_start: usual }, starts) : {};
    const isMoved = hasOtherDays() && Date.parse(usual) !== Date.parse(String(start));
    this.#values = { ...named, ...(isMoved && keepDays({ ...stored, ...named }, usual, start)) };
    if (isEmpty(this.#values)) return;
    unsaved.fillIn(() => {
      record.set(this.#values);
      if (record.get('date_start') !== start) followStart(start);
    });
  }

  /** The rule is only sent when the series moves, because the server then creates the other events again. */
  leaveOut(changed: string[], record: Attributes, isTiming: (name: string) => boolean): string[] {
    const others = difference(changed, Object.keys(this.#values));
    return others.some(isTiming) || !isMatch(record, this.#values) ? changed : others;
  }
}
