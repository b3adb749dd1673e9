import type { PreparedData } from '../base/chart';
import type { ChartData, ChartGroup, ChartPoint, ChartSeries } from '../base/chart-data';
import { parseLabel } from '../utility/dates';
import { toAmount } from '../utility/numbers';
import { type PointReader, readAmount } from './bar-layout';
import type { BarPoint, BarSeries } from './multibar-model';

/** A series that was drawn before also has its original points. */
interface KnownSeries extends ChartSeries {
  _values?: ChartPoint[];
  values?: (ChartPoint & { groupIndex?: number })[];
}

/** The group that a bar belongs to. */
export interface BarGroup extends ChartGroup {
  group: number;
  label: unknown;
  total: number;
  _height: number;
}

interface PreparedBars extends PreparedData<BarSeries> {
  groups: BarGroup[];
  /** The groups that have bars, or all groups if the chart shows empty ones. */
  shownGroups: BarGroup[];
  /** Whether any group consists of several bars. Otherwise, each bar is all of its group. */
  hasShares: boolean;
}

interface BarOptions {
  noLabel: string;
  hideEmptyGroups: boolean;
  y?: PointReader<BarPoint>;
}

/** Fills in missing values in the data, and aligns the points of all series to the same groups. */
export function prepareBars(
  { properties, data }: Required<ChartData>,
  { noLabel, hideEmptyGroups, y: reader = ({ y }) => y }: BarOptions,
): PreparedBars {
  const all = data.map((given: KnownSeries, seriesIndex) => {
    const points =
      given._values ?? given.values?.map(({ x, y, label, active }) => ({ x, y, label, active })) ?? [];
    const total = points.reduce((sum, { y }) => sum + toAmount(y), 0);
    return Object.assign(given, {
      _values: points,
      seriesIndex,
      key: given.key || noLabel,
      total,
      disabled: given.disabled || points.every(({ y }) => toAmount(y) === 0),
    });
  });
  const enabled = all.filter(({ disabled }) => !disabled);
  const isDate = properties.xDataType === 'datetime';
  const toLabel = (label: unknown) => {
    if (label === undefined || label === null || label === '') return noLabel;
    return isDate ? parseLabel(label) : label;
  };
  const labels = properties.groups?.length
    ? properties.groups
    : (enabled[0]?._values ?? []).map(({ x }): ChartGroup => ({ label: x }));
  const groups: BarGroup[] = labels.map((group, index) =>
    Object.assign(group, { group: index, label: toLabel(group.label), total: 0, _height: 0 }),
  );

  const isInOrder = isDate || properties.xDataType === 'numeric' || !properties.groups?.length;
  const rows = enabled.map((series, seri) => {
    const own = new Map<number, ChartPoint>();
    for (const [index, point] of series._values.entries()) {
      // Points refer to their group by number, starting at 1.
      const named = isInOrder ? index : toAmount(point.x) - 1;
      const groupIndex = groups[named] ? named : index;
      if (groups[groupIndex]) own.set(groupIndex, point);
    }
    const { seriesIndex, color = '', classes } = series;
    // Highlighted points stay highlighted.
    const activities = new Map(series.values?.map(({ groupIndex, active }) => [groupIndex, active]));
    return groups.map((group): BarPoint => {
      const point = own.get(group.group);
      const bar: BarPoint = {
        x: point?.x,
        y: toAmount(point?.y),
        label: point?.label,
        active: activities.get(group.group) ?? point?.active,
        groupIndex: group.group,
        seriesIndex,
        seri,
        color,
        classes,
      };
      bar.y = readAmount(bar, group.group, reader);
      group.total += bar.y;
      group._height += Math.abs(bar.y);
      return bar;
    });
  });

  const isShown = (group: BarGroup | undefined) => !hideEmptyGroups || group?._height !== 0;
  const shownGroups = groups.filter(isShown);
  const drawn = enabled.map((series, seri): BarSeries => {
    const values = rows[seri]?.filter(({ groupIndex }) => isShown(groups[groupIndex])) ?? [];
    return Object.assign(series, { seri, values });
  });
  const hasShares = groups.some(({ group }) => rows.filter((points) => points[group]?.y).length > 1);
  return { all, drawn: shownGroups.length > 0 ? drawn : [], groups, shownGroups, hasShares };
}
