import { pickBy } from 'lodash-es';
import type { TarvoBean } from '../../framework/records/tarvo-bean';

/**
 * Leaves values to the server that it calculates from others, such as the probability of a deal from its stage. A record
 * that is saved at once has no form that would show them.
 */
export function dropCalculatedDefaults(record: TarvoBean): void {
  const dropped = pickBy(record.getDefault(), (value, name) => {
    const { calculated, required } = record.getFieldDefinition(name) ?? {};
    return calculated && !required && record.get(name) === value;
  });
  record.set(dropped, { unset: true });
}
