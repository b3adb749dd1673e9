import type { FieldSettings } from '../framework/components/field-settings';
import type { TarvoBean } from '../framework/records/tarvo-bean';

/** What a field type's template for records shows of a value, and the screen or page to which that leads. */
interface ShownValue {
  value: unknown;
  link?: string | null;
}

/** Reads a record's value for its screen; gives nothing when it takes the field's component to show it. */
export type DetailValue = (value: unknown, field: FieldSettings, record: TarvoBean) => ShownValue | undefined;
