import type { Emitter } from '../../framework/emitter';
import { FROM_SERVER } from '../../framework/records/model';
import { ADOPTED } from '../../framework/records/record-versions';
import type { SyncSettings } from '../../framework/records/sync-options';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import type { Dependency } from './dependency';
import { getCollectionFieldOf } from './record-formulas';
import type { RuleRunner } from './rule-runner';
import { ServerAnswers } from './server-answers';

/** Runs the rules of a record when it was loaded, and when something changes that they read. */
export class RecordRules {
  readonly #record: TarvoBean;
  readonly #runner: RuleRunner;
  readonly #listener: Emitter;

  /** The rules apply until the listener stops. */
  constructor(record: TarvoBean, runner: RuleRunner, listener: Emitter) {
    this.#record = record;
    this.#runner = runner;
    this.#listener = listener;
  }

  start(): void {
    const record = this.#record;
    const answers = ServerAnswers.of(record);
    for (const rule of this.#runner.rules) {
      for (const name of rule.triggerFields) {
        this.#listener.listenTo(record, getChangeEvents(record, name), (_record, _value, options) =>
          this.#onChange(rule, options),
        );
        if (hasOwnRelated(record, name)) this.#followRelated(rule, name);
      }
    }
    this.#listener.listenTo(record, 'sync', (_record, _answer, { method }: SyncSettings = {}) => {
      if (method !== 'read') return;
      answers.forget();
      this.#runner.runOnLoad(record);
    });
    this.#listener.listenTo(record, ADOPTED, (own: string[], news: string[]) => this.#onMerge(own, news));
    answers.followConnection(this.#listener);
    this.#runner.runOnLoad(record);
  }

  #followRelated(rule: Dependency, link: string): void {
    const collection = this.#record.getRelatedCollection(link);
    this.#listener.listenTo(collection, 'add remove reset change', (...details: unknown[]) => {
      this.#onChange(rule, collection.inSync ? FROM_SERVER : details.at(-1));
    });
  }

  /** Ignores single changes while the record is loading. Afterwards, the rules run for the whole record. */
  #onChange(rule: Dependency, options: unknown): void {
    const record = this.#record;
    if (record.inSync) return;
    const { method, isDraft } = membersOf(options);
    const cause = method ? 'load' : isDraft ? 'draft' : 'change';
    if (cause !== 'load') ServerAnswers.of(record).forgetIncomplete();
    if (cause !== 'load' || rule.isOnLoad) this.#runner.run(rule, record, cause);
  }

  /**
   * The totals that came with a colleague's version don't include what the user has changed. Values that users may enter
   * themselves stay, unless they depend on the changes of both.
   */
  #onMerge(own: string[], news: string[]): void {
    for (const rule of this.#runner.rules) {
      const readsOneOf = (names: string[]) => rule.triggerFields.some((name) => names.includes(name));
      if (readsOneOf(own)) this.#runner.run(rule, this.#record, readsOneOf(news) ? 'change' : 'draft');
    }
  }
}

/** Includes the id fields of a link, because not every change of the related record also sets the link's own field. */
function getChangeEvents(record: TarvoBean, name: string): string {
  const ids = record.fieldsOfType('relate').filter(({ link, id_name }) => link === name && id_name);
  return [name, ...ids.map(({ id_name }) => id_name)].map((each) => `change:${each}`).join(' ');
}

/** Returns whether related records are entered together with the record. */
function hasOwnRelated(record: TarvoBean, link: string): boolean {
  const isLink = record.getFieldDefinition(link)?.type === 'link';
  return isLink && (record.isNew() || getCollectionFieldOf(record, link) !== undefined);
}
