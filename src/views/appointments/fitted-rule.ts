import { difference, isMatch } from 'lodash-es';
import { ServerAnswers } from '../../app/field-rules/server-answers';
import { findUsualStart, hasOtherDays } from '../../app/utils/profile-days';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { UnsavedForm } from '../edit/unsaved-form';
import { keepDays } from './recurrence-rule';

/**
 * The server repeats a series from the start of its first event. If somebody has moved only that one, the same rule can mean
 * other days than those of the other events. This fits the rule to the new start.
 */
export class FittedRule {
  #values: Attributes = {};

  /**
   * `followStart` moves the rule from the given start to that which the user has chosen meanwhile. A save waits until the record
   * has the rule.
   */
  fit(unsaved: UnsavedForm, later: Promise<TarvoBean[]>, followStart: (former: unknown) => void): void {
    if (!hasOtherDays()) return;
    ServerAnswers.of(unsaved.record).wait('series', later, (others) =>
      this.#fit(unsaved, others, followStart),
    );
  }

  #fit(unsaved: UnsavedForm, others: TarvoBean[], followStart: (former: unknown) => void): void {
    const { record, stored } = unsaved;
    const { date_start: start } = stored ?? {};
    if (!stored || !start) return;
    const usual = findUsualStart([start, ...others.map((event) => event.get('date_start'))]);
    this.#values = Date.parse(usual) === Date.parse(String(start)) ? {} : keepDays(stored, usual, start);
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
