import type { FieldSettings } from '../framework/components/field-settings';
import type { TarvoBean } from '../framework/records/tarvo-bean';

/** Writes a record's value as the items of a list show it. */
export type ListText = (value: unknown, field: FieldSettings, record: TarvoBean) => string;

/** A value that reads the same as it is kept; what isn't text or a number shows nothing. */
export const toPlainText: ListText = (value) =>
  typeof value === 'string' || (typeof value === 'number' && value !== 0) ? String(value) : '';
