import { app } from '../../framework/app';
import type { FieldSettings } from '../../framework/components/field-settings';
import { toDecimal } from '../../framework/utils/decimals';
import { completeNumberFormat, getUserNumberFormat } from '../../framework/utils/number-format';
import { formatNumber } from '../../framework/utils/numbers';

interface NumberTextOptions {
  isFloat?: boolean;
  /** Formats the number for an input, without group separators, which get in the way of typing. */
  isInput?: boolean;
}

/** The number of decimals that a field shows, unless its definition sets another one. */
export function countDecimals({ precision }: Partial<FieldSettings>, isFloat: boolean): number {
  return isFloat ? Number(precision ?? completeNumberFormat(getUserNumberFormat()).precision) : 0;
}

/** Whether there is nothing to show. 0 counts as a value. */
export function isBlank(value: unknown): boolean {
  return typeof value === 'string' ? !value.trim() : !value && value !== 0;
}

/**
 * Returns the value for text that isn't a number in the user's format. The text stays so that validation finds it. Text
 * that others would read as a number, such as "99.50" where the point separates groups, or "0x10", becomes NaN instead.
 */
export function toInvalidNumber(text: string): string | number {
  const typed = text.trim();
  return typed && Number.isFinite(Number(typed)) ? Number.NaN : typed;
}

/** What to show in place of a number. A calculated one can be unknown until the server has calculated it. */
export function nameGap(value: unknown): string {
  return Number.isNaN(value) ? app.lang.get('LBL_MOBILE_NOT_CALCULATED') : '';
}

/**
 * Formats a number in the user's format, unless the field's definition sets another one. Other text stays unchanged.
 */
export function formatFieldNumber(
  value: unknown,
  field: Partial<FieldSettings>,
  { isFloat = false, isInput = false }: NumberTextOptions = {},
): unknown {
  if (isBlank(value)) return nameGap(value);
  if (!toDecimal(value)) return value;
  const user = completeNumberFormat(getUserNumberFormat());
  const ownGrouping = isInput || field.disable_num_format ? '' : field.number_group_seperator;
  return formatNumber(
    value,
    null,
    countDecimals(field, isFloat),
    String(ownGrouping ?? user.groupingSeparator),
    String(field.decimal_seperator ?? user.decimalSeparator),
  );
}
