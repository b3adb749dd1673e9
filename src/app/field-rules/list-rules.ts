import type { FieldStates } from '../../framework/components/field-states';
import type { Emitter } from '../../framework/emitter';
import type { Bean } from '../../framework/records/bean';
import type { BeanCollection } from '../../framework/records/bean-collection';
import { TarvoBean } from '../../framework/records/tarvo-bean';
import type { RuleRunner } from './rule-runner';

/**
 * Runs the rules for each record of a list when it is drawn, because only then somebody reads the states of its fields. A
 * changed record gets them again the next time it is drawn.
 */
export function startListRules(
  collection: BeanCollection,
  states: FieldStates,
  runner: RuleRunner,
  listener: Emitter,
): void {
  const ready = new WeakSet<Bean>();
  states.onRead = (record) => {
    if (ready.has(record)) return;
    ready.add(record);
    if (record instanceof TarvoBean) runner.runOnLoad(record);
  };
  for (const name of new Set(runner.rules.flatMap(({ triggerFields }) => triggerFields))) {
    listener.listenTo(collection, `change:${name}`, (record: Bean) => ready.delete(record));
  }
}
