import { app } from '../../framework/app';
import { completeNumberFormat, getUserNumberFormat } from '../../framework/utils/number-format';

/** Formats a value with its unit, in the user's language and number format: "1.5 miles". */
export function formatMeasure(value: number, unit: string, options?: Intl.NumberFormatOptions): string {
  // Companies can add languages with names of their own, such as "de_DE_formal".
  const [language] = (app.lang.getLanguage() ?? 'en').split('_');
  const { decimalSeparator, groupingSeparator } = completeNumberFormat(getUserNumberFormat());
  const separators: Record<string, string> = { decimal: decimalSeparator, group: groupingSeparator };
  const parts = new Intl.NumberFormat(language, { style: 'unit', unit, ...options }).formatToParts(value);
  return parts.map((part) => separators[part.type] ?? part.value).join('');
}
