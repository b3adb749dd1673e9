import { app } from '../../framework/app';
import { completeNumberFormat, getUserNumberFormat } from '../../framework/utils/number-format';

const UNITS = ['B', 'KB', 'MB', 'GB', 'TB', 'PB', 'EB', 'ZB', 'YB'];

/** Larger values are shown in the next unit. This is a tenth of it. */
const LARGEST_SHOWN = 102.4;

export interface FileSize {
  value: string;
  units: string;
  /** Returns value and unit. With true, they are in the user's number format and language. */
  toString(isLocalized?: boolean): string;
}

/** Formats a size in bytes with a suitable unit. Returns null for -1, which means unknown. */
export function humanFileSize(bytes: number, isWholeNumber = false): FileSize | null {
  if (bytes === -1) return null;
  let [size, unit] = [bytes, 0];
  while (size > LARGEST_SHOWN && unit < UNITS.length - 1) {
    size /= 1024;
    unit += 1;
  }
  const value = (size + 0.05).toFixed(isWholeNumber ? 0 : 1);
  const units = UNITS[unit] ?? '';
  return {
    value,
    units,
    toString: (isLocalized = false) =>
      isLocalized ? `${localizeValue(value)} ${localizeUnit(units)}` : `${value} ${units}`,
  };
}

function localizeValue(value: string): string {
  return value.replace('.', completeNumberFormat(getUserNumberFormat()).decimalSeparator);
}

function localizeUnit(units: string): string {
  return app.lang.getAppString(`LBL_FILE_SIZE_UNITS_${units}`) ?? units;
}
