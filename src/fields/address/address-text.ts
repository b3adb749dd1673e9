import { compact, partition } from 'lodash-es';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { getOptionText } from '../enum/option-text';

/** The country can be a dropdown. */
function getText(record: TarvoBean, name: string): string {
  return getOptionText(record.get(name), record.getFieldDefinition(name) ?? {}, record);
}

/** The street on the first line, everything else on the second. */
export function joinAddress(record: TarvoBean, names: string[]): string {
  const [street, place] = partition(names, (name) => name.includes('street'));
  const join = (line: string[], separator: string) =>
    compact(line.map((name) => getText(record, name))).join(separator);
  return compact([join(street, ', '), join(place, ' ')]).join('\n');
}

/** Puts everything on one line, separated by commas. There is no comma between a postal code and the city after it. */
export function joinLine(record: TarvoBean, names: string[]): string {
  const parts = names.map((name, index) => {
    const isBeforeTown = name.includes('postalcode') && names[index + 1]?.includes('city');
    const text = getText(record, name).replace(/\r?\n/g, ', ');
    return text && text + (isBeforeTown ? ' ' : ', ');
  });
  return parts.join('').replace(/,? $/, '');
}
