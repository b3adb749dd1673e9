/*
 * Converts loosely structured data to the properties and series that a chart draws. The input is
 * first reduced to items and labels, whether it was a table or a list. The first value of the
 * first item then decides how all values are read, and the chart type decides what becomes of
 * them: slices, funnel steps, lines or bars. At the end the groups are rebuilt from the labels,
 * and each series gets its index and total. Bubble and pareto charts leave before these steps.
 */
import type { ChartData, ChartGroup, ChartPoint, ChartProperties, ChartSeries } from '../base/chart-data';
import { language } from '../parts/strings';
import { parseDatetime } from '../utility/dates';
import { toBubbles } from './opportunity-bubbles';

/** An item with its own value or a list of values. */
interface Item {
  key?: unknown;
  label?: unknown;
  value?: unknown;
  y?: unknown;
  values?: unknown[];
  disabled?: boolean;
  color?: string;
  classes?: string;
}

interface TransformProperties extends ChartProperties {
  /** The column labels of a table, and the name of the single series of plain bars. */
  keys?: unknown[];
  key?: string;
  labels?: unknown[];
  label?: unknown[];
}

/** Raw data: a table, items with values, or records. */
export interface LooseData {
  properties?: TransformProperties | TransformProperties[];
  values?: unknown[];
  label?: unknown[];
  data?: unknown[];
  records?: Record<string, unknown>[];
}

type ChartType = 'multibar' | 'line' | 'area' | 'pie' | 'funnel' | 'gauge' | 'bubble' | 'pareto';

/** Reads the values of an item, which can be pairs, records with x and y, or plain values. */
interface Reader {
  x(value: unknown, index: number): unknown;
  y(value: unknown): unknown;
}

const WITH_GROUPS: ChartType[] = ['multibar', 'line', 'area'];
const WITH_AMOUNTS: ChartType[] = [...WITH_GROUPS, 'pie', 'funnel', 'gauge'];

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/**
 * A plain value such as 5 becomes an item that has 5 as both its amount and its label.
 */
const toItem = (value: unknown): Item => (isRecord(value) ? value : { value, label: value });

/**
 * Tests for the field and not for its content, so an amount of 0 counts as well.
 */
const hasOwnAmount = (value: unknown): boolean => isRecord(value) && ('value' in value || 'y' in value);

/**
 * Reads text that starts with a number, so "4.5" gives 4.5. Null gives NaN here, whereas
 * Number(null) would give 0.
 */
const toNumber = (value: unknown) => Number.parseFloat(String(value));

/** Returns the text of a label, or a default for a missing one. */
function toLabel(thing: unknown): string {
  const { noLabel } = language();
  if (thing === undefined || thing === null) return noLabel;
  const label = isRecord(thing) && 'label' in thing ? thing.label : thing;
  // The conversion to text comes before the test for emptiness, so a label of 0 is kept as "0",
  // while an empty text gets the default.
  return String(label ?? '') || noLabel;
}

/**
 * An item with an empty or null key gets the default label. Its own label is only used if it has
 * no key field at all.
 */
const toKey = (item: Item) => ('key' in item ? toLabel(item.key ?? '') : toLabel(item));

function getTotal(thing: unknown): number {
  if (typeof thing === 'number') return thing;
  if (!isRecord(thing)) return 0;
  const { value, y, values }: Item = thing;
  // An own amount wins over the list of values, which is only added up without one.
  if (value !== undefined || y !== undefined) return toNumber(value ?? y);
  return (values ?? []).reduce<number>((total, each) => total + (isRecord(each) ? toNumber(each.y) : 0), 0);
}

/**
 * Looks at one sample only, so all items must have the format of the first. If the first item is
 * empty, the values count as plain ones.
 */
function createReader([first]: Item[]): Reader {
  const [sample] = first?.values ?? [];
  if (Array.isArray(sample)) {
    // A value that breaks the format is read as undefined, which later becomes NaN instead of
    // throwing.
    const at = (value: unknown, index: number): unknown => (Array.isArray(value) ? value[index] : undefined);
    return { x: (value) => at(value, 0), y: (value) => at(value, 1) };
  }
  if (hasOwnAmount(sample)) {
    const read = (value: unknown, ...names: string[]) =>
      isRecord(value) ? names.map((name) => value[name]).find((each) => each !== undefined) : undefined;
    return { x: (value) => read(value, 'x'), y: (value) => read(value, 'y', 'value') };
  }
  return { x: (_value, index) => index, y: (value) => value };
}

/** Converts the rows of a table, which start with their labels, to a series for each column. */
function readTable(rows: unknown[][], { keys, xDataType }: TransformProperties) {
  const [header = [], ...others] = rows;
  const names = keys ?? header.slice(1);
  // With separate keys, the table has no header, so its first row already holds data.
  const body = keys ? rows : others;
  // On a measured axis the first cell of a row is its x. Otherwise x is the row number from 1, and
  // the first cells become the labels: the row "Jan", 1, 2 gives A the pair 1, 1 and B the pair 1,
  // 2.
  const isMeasured = xDataType === 'datetime' || xDataType === 'numeric';
  const items = names.map(
    (key, column): Item => ({
      key,
      values: body.map((row, index) => [isMeasured ? row[0] : index + 1, row[column + 1]]),
    }),
  );
  return { items, labels: isMeasured ? [] : body.map(([label]) => label) };
}

function readItems(data: LooseData, properties: TransformProperties): { items: Item[]; labels: unknown[] } {
  const { values, label } = data;
  // The check of the length is needed because every() is true for an empty list.
  if (values?.every(Array.isArray) && values.length > 0) return readTable(values, properties);
  if (values) return { items: values.map(toItem), labels: label ?? [] };
  const labels = properties.groups ?? properties.labels ?? properties.label ?? [];
  return { items: (data.data ?? []).map(toItem), labels };
}

/** Converts data of many formats to that of a chart. Doesn't change the original data. */
export function transform(given: LooseData, type: ChartType, barType?: string): ChartData<unknown> {
  const { properties: first } = given;
  // A shallow copy, because groups and colorLength are set on it below. Of a list of properties,
  // only the first entry counts.
  const properties: TransformProperties = { ...(Array.isArray(first) ? first[0] : first) };
  if (type === 'bubble' && given.records && !given.data) return toBubbles(given.records);
  if (type === 'bubble' || type === 'pareto') return { properties, data: given.data ?? [] };
  const { items, labels } = readItems(given, properties);
  // Items that have neither values nor an amount, such as one with just a key, lead to an empty
  // chart.
  const isUsable = items.some((item) => Boolean(item.values?.length) || hasOwnAmount(item));
  if (!WITH_AMOUNTS.includes(type) || !isUsable) return { properties, data: [] };

  const hasGroups = WITH_GROUPS.includes(type) && labels.length > 0;
  const series = createSeries(type, barType, { items, labels, properties, hasGroups });
  // The labels were read from the groups before, so nothing is lost. Chart types without groups
  // end up with none.
  delete properties.groups;
  if (hasGroups) {
    properties.groups = labels.map((label, index): ChartGroup => {
      // Only a label that brings its own values gets a total.
      const total = isRecord(label) && 'values' in label ? getTotal(label) : undefined;
      return { group: index + 1, label: toLabel(label), total };
    });
  }
  const isPlain = type === 'multibar' && barType === 'basic';
  // Plain bars are a single series with a colour for each bar, so the values are counted instead
  // of the series. A given number is kept.
  properties.colorLength ??= isPlain ? series[0]?.values?.length : series.length;
  const data = series.map((each, seriesIndex) => {
    const total = getTotal(each);
    // A total of zero or NaN disables a series, even if the data doesn't say so.
    return { ...each, seriesIndex, total, disabled: each.disabled || !total };
  });
  return { properties, data };
}

interface Prepared {
  items: Item[];
  labels: unknown[];
  properties: TransformProperties;
  hasGroups: boolean;
}

function createSeries(type: ChartType, barType: string | undefined, prepared: Prepared): ChartSeries[] {
  const { items, labels, properties, hasGroups } = prepared;
  const reader = createReader(items);
  const readX = (value: unknown, index: number): unknown => {
    // With groups, the position decides and any x in the data is ignored, so that points match the
    // group numbers, which also start at 1.
    if (hasGroups) return index + 1;
    const x = reader.x(value, index);
    if (properties.xDataType === 'datetime') return Number(parseDatetime(x));
    return properties.xDataType === 'numeric' ? toNumber(x) : x;
  };
  // The other fields of a record are kept for later use. They have to come first, so that the
  // converted x and y replace the raw ones.
  const toPoint = (value: unknown, index: number): ChartPoint => ({
    ...(hasOwnAmount(value) && isRecord(value) ? value : {}),
    x: readX(value, index),
    y: toNumber(reader.y(value)),
  });
  const describe = (item: Item): ChartSeries => {
    const { disabled, color, classes } = item;
    const shown = Object.entries({ disabled, color, classes }).filter(([, value]) => value !== undefined);
    return { key: toKey(item), ...Object.fromEntries(shown) };
  };
  // An item with only its own amount counts as its single value.
  const toValues = (item: Item) => item.values ?? [item];
  // Without a list of values, the item's own amount is the sum.
  const sum = (item: Item) =>
    item.values?.reduce<number>((total, value) => total + toNumber(reader.y(value)), 0) ?? getTotal(item);

  if (type === 'pie' || type === 'gauge') {
    return items.map((item) => ({
      ...describe(item),
      value: hasOwnAmount(item) ? getTotal(item) : sum(item),
    }));
  }
  if (type === 'funnel') {
    // Each step is a series with one point at x 0. The order is turned round: S1 with 1 and 2,
    // then S2 with 4, gives S2 with 4 before S1 with 3.
    return items.map((item) => ({ ...describe(item), values: [{ x: 0, y: sum(item) }] })).reverse();
  }
  const series = items.map(
    (item): ChartSeries => ({ ...describe(item), values: toValues(item).map(toPoint) }),
  );
  if (type !== 'multibar') return series;
  // A single series is returned unchanged, so it keeps its own key.
  if (barType === 'basic') return series.length > 1 ? [addUp(series, properties.key)] : series;
  if (!areValuesDiscrete(items, labels, reader.x, reader.y)) return series;
  // Each series is one bar in its own group. Its value is the one at its own index, or its only one.
  return series.map((each, index) => {
    // With the values 5, 0 and 0, 6 the second series takes its second value, 6. With the values 5
    // and 6 alone it has no second one, and takes its first.
    const own = each.values?.[index] ?? each.values?.[0];
    return { ...each, values: own ? [hasGroups ? { ...own, x: index + 1 } : own] : [] };
  });
}

/** Whether each series is a single bar: it has only one value, or only one that isn't zero. */
export function areValuesDiscrete(
  series: readonly Item[],
  labels: readonly unknown[],
  readX: Reader['x'],
  readY: Reader['y'],
): boolean {
  const areLabelled = labels.length > 0 && labels.length === series.length;
  const isNamedSo = (item: Item, index: number) => toKey(item) === toLabel(labels[index]);
  // The different x of all series together. Single values at as many places as there are series
  // can't share a group.
  const places = new Set(series.flatMap(({ values = [] }) => values.map(readX)));
  const countAmounts = ({ values = [] }: Item) =>
    values.filter((value) => toNumber(readY(value)) !== 0).length;
  // Matches series such as 5, 0 and 0, 6: as many values as series, and at most one in each that
  // isn't zero.
  const isDiagonal =
    series.length === series[0]?.values?.length && series.every((item) => countAmounts(item) <= 1);
  return series.every((item, index) => {
    if (hasOwnAmount(item)) return true;
    const isSingle = item.values?.length === 1;
    // With labels S1 and S2 in the same order as the keys, the single values 5 and 6 are separate
    // bars. Without labels both have index 0, which is one place for two series, so they stay in
    // one group.
    if (isSingle && ((areLabelled && isNamedSo(item, index)) || places.size === series.length)) return true;
    return isDiagonal && (!areLabelled || isNamedSo(item, index));
  });
}

/** Combines several series into one with their sums. */
function addUp(series: ChartSeries[], key = 'Series 0'): ChartSeries {
  // The longest series provides the x of the result, so no value of a longer one is dropped. Among
  // equals the first is taken.
  const longest = series.reduce(
    (most, { values = [] }) => (values.length > most.length ? values : most),
    [] as ChartPoint[],
  );
  // Missing values and NaN count as 0. The series 1, 4 and 2, 0 and 3, 0 add up to 6 and 4.
  const values = longest.map(({ x }, index) => ({
    x,
    y: series.reduce((total, each) => total + (Number(each.values?.[index]?.y) || 0), 0),
  }));
  return { key, values };
}
