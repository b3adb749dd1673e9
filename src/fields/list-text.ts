import type { FieldSettings } from '../framework/components/field-settings';
import type { TarvoBean } from '../framework/records/tarvo-bean';

/** Formats a record's value for list items. */
export type ListText = (value: unknown, field: FieldSettings, record: TarvoBean) => string;

/** Writes the value as it is stored. Anything but text and numbers shows nothing. */
export const toPlainText: ListText = (value) =>
  typeof value === 'string' || (typeof value === 'number' && value !== 0) ? String(value) : '';
