import type { FieldSettings } from '../../framework/components/field-settings';
import { toDecimal } from '../../framework/utils/decimals';
import { completeNumberFormat, getUserNumberFormat } from '../../framework/utils/number-format';
import { formatNumber } from '../../framework/utils/numbers';

interface NumberTextOptions {
  isFloat?: boolean;
  /** For an input: digits come without groups, which would be in the way of typing. */
  isInput?: boolean;
}

/** Whether there is nothing to show; 0 is something. */
export function isBlank(value: unknown): boolean {
  return typeof value === 'string' ? !value.trim() : !value && value !== 0;
}

/**
 * What an input has where the user's format makes no number of it. It stays for the validation to find; text that
 * others would read as a number, such as "99.50" where points group, is not-a-number instead.
 */
export function toInvalidNumber(text: string): string | number {
  return toDecimal(text) ? Number.NaN : text.trim();
}

/** A number in the user's format; a field's definition can ask for another one. What is no number stays as it is. */
export function formatFieldNumber(
  value: unknown,
  field: Partial<FieldSettings>,
  { isFloat = false, isInput = false }: NumberTextOptions = {},
): unknown {
  if (isBlank(value)) return '';
  if (!toDecimal(value)) return value;
  const user = completeNumberFormat(getUserNumberFormat());
  const ownGrouping = isInput || field.disable_num_format ? '' : field.number_group_seperator;
  return formatNumber(
    value,
    null,
    isFloat ? Number(field.precision ?? user.precision) : 0,
    String(ownGrouping ?? user.groupingSeparator),
    String(field.decimal_seperator ?? user.decimalSeparator),
  );
}
