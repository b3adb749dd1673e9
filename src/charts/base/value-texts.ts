import type { LabelFormat } from '../parts/axis';
import type { ChartStrings } from '../parts/strings';
import { multi } from '../parts/tooltip';
import { dateFormat } from '../utility/dates';
import type { Locality } from '../utility/locality';
import { findSharedUnit, numberFormat, numberFormatSIFixed, round, toShare } from '../utility/numbers';
import type { ChartProperties } from './chart-data';
import type { PointEvent } from './points';

/** Formats a value on the group axis: the label of the group, if it has one. */
export type GroupFormat = (
  value: unknown,
  index: number,
  label: unknown,
  isDate: boolean,
  format?: string,
) => unknown;

/** Formats a value in the unit that all values on its axis share. */
export type ValueFormat = (
  value: unknown,
  index: number,
  isMoney: boolean,
  precision: number,
  unit: number,
) => unknown;

export const createGroupFormat =
  (getLocality: () => Locality): GroupFormat =>
  (value, _index, label, isDate, format = '') => {
    const text = label === undefined || label === '' ? value : label;
    return isDate ? dateFormat(text, format.startsWith('%') ? format : '%x', getLocality()) : text;
  };

export const createValueFormat =
  (getLocality: () => Locality): ValueFormat =>
  (value, _index, isMoney, precision, unit) =>
    numberFormatSIFixed(value, precision, isMoney, getLocality(), unit);

/** Formats the labels of a value axis with the same unit and number of decimals. */
export function writeValues(format: ValueFormat, isMoney: boolean): LabelFormat {
  let ofTicks = 0;
  return (value, index, values, use) => {
    const { unit, precision } = findSharedUnit(values.map(Number));
    if (use === 'axis') ofTicks = precision;
    // Zero needs no unit.
    if (Number(value) === 0) return format(value, index, isMoney, 0, 0);
    const decimals = Math.max(precision, use === 'maxmin' ? ofTicks : 0);
    // Cents have two digits.
    const isInCents = isMoney && unit < 1000 && decimals === 1;
    return format(value, index, isMoney, isInCents ? 2 : decimals, unit);
  };
}

interface PointTexts {
  strings: ChartStrings;
  locality: Locality;
  writeGroup: GroupFormat;
  /** Adds the point's share of its group. */
  hasShares?: boolean;
}

/** Returns the tooltip HTML for a point that belongs to a group and a series. */
export function describePoint(
  { point, pointIndex, group, series }: PointEvent<{ x?: unknown; y: number }>,
  { xDataType, yDataType, groupName, seriesName }: ChartProperties,
  { strings, locality, writeGroup, hasShares }: PointTexts,
): string {
  const { tooltip } = strings;
  const isDate = xDataType === 'datetime';
  const isMoney = yDataType === 'currency';
  const share = toShare(Math.abs(point.y), group?._height ?? 0);
  return multi(
    {
      groupName: groupName || (isDate ? tooltip.date : tooltip.group),
      groupLabel: String(writeGroup(point.x, pointIndex, group?.label, isDate, '%x')),
      // A single series can have the name of its caption, such as "Opportunities".
      seriesName: seriesName === series.key ? '' : seriesName || tooltip.key,
      seriesLabel: series.key,
      valueName: isMoney ? tooltip.amount : tooltip.count,
      valueLabel: numberFormat(point.y, undefined, isMoney, locality),
      percent: hasShares ? numberFormat(round(share, 1), 2, false, locality) : undefined,
    },
    strings,
  );
}
