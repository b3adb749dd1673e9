import type { PreparedData } from '../base/chart';
import type { PlottedPoint, PlottedSeries } from '../scatter/scatter-model';
import { isValidDate, parseDatetime } from '../utility/dates';
import { toAmount } from '../utility/numbers';

/** A record from the caller, with a date as `x` and an amount as `y`. */
export interface BubbleItem {
  x?: unknown;
  y?: unknown;
  classes?: string;
  color?: string;
  /** Other fields of the record, for the grouping rules and the tooltips. */
  [field: string]: unknown;
}

/** A record in the drawing. It keeps its own `x`. Its height is the position of its amount within the row. */
export type Bubble = BubbleItem & PlottedPoint & { y: number; opportunity: number; _date: Date };

export type BubbleSeries = PlottedSeries<Bubble>;

/** A row of the plot, with the height of its lowest bubble. */
export interface Band {
  key: unknown;
  y: number;
}

interface Rules {
  /** Returns the row of a record, and the series that decides its color. */
  groupBy: (item: BubbleItem) => unknown;
  filterBy: (item: BubbleItem) => unknown;
  /** The distance between bubbles and the edges of their row. */
  radius: number;
  disabled: readonly boolean[];
}

export interface PreparedBubbles extends PreparedData<BubbleSeries> {
  all: BubbleSeries[];
  bands: Band[];
  /** The first day of the first month, and the last day of the last one. */
  months: [first: Date, last: Date];
}

/** The total height of all rows. */
const HEIGHT = 1000;

/** Groups records into rows and series. Leaves out records without a valid date. */
export function prepareBubbles(items: readonly BubbleItem[], rules: Rules): PreparedBubbles {
  const { groupBy, filterBy, disabled } = rules;
  const bubbles = items.flatMap((item) => {
    const _date = parseDatetime(item.x);
    const amount = toAmount(item.opportunity ?? item.y);
    return isValidDate(_date) ? [{ ...item, y: 0, opportunity: amount, _date }] : [];
  });
  const bands = placeInBands(groupInOrder(bubbles, groupBy), rules.radius);
  const all = [...groupInOrder(bubbles, filterBy)]
    .sort(([first], [second]) => toAmount(first) - toAmount(second))
    .map(([key, values], seriesIndex): BubbleSeries => {
      const [first] = values;
      return {
        key: String(key ?? ''),
        values,
        seriesIndex,
        classes: first?.classes,
        color: first?.color,
        disabled: Boolean(disabled[seriesIndex]),
      };
    });
  const times = bubbles.map(({ _date }) => _date.getTime());
  const first = new Date(Math.min(...times));
  const last = new Date(Math.max(...times));
  return {
    all,
    drawn: all.filter((series) => !series.disabled),
    bands,
    months: [
      new Date(Date.UTC(first.getUTCFullYear(), first.getUTCMonth())),
      new Date(Date.UTC(last.getUTCFullYear(), last.getUTCMonth() + 1, 0)),
    ],
  };
}

function groupInOrder(bubbles: Bubble[], getKey: (item: BubbleItem) => unknown): Map<unknown, Bubble[]> {
  const groups = new Map<unknown, Bubble[]>();
  for (const bubble of bubbles) {
    // The height isn't known yet, so the rules get the amount.
    const key = getKey({ ...bubble, y: bubble.opportunity });
    groups.set(key, [...(groups.get(key) ?? []), bubble]);
  }
  return groups;
}

/** Stacks the rows so that those with the largest sums are at the top, and places the bubbles by their amounts. */
function placeInBands(groups: Map<unknown, Bubble[]>, radius: number): Band[] {
  const sum = (bubbles: Bubble[]) => bubbles.reduce((total, { opportunity }) => total + opportunity, 0);
  const height = HEIGHT / groups.size;
  const inset = Math.min(radius, height / 2);
  return [...groups]
    .map(([key, bubbles], groupIndex) => ({ key, bubbles, groupIndex, total: sum(bubbles) }))
    .sort((first, second) => first.total - second.total)
    .map(({ key, bubbles, groupIndex }, index) => {
      const amounts = bubbles.map(({ opportunity }) => opportunity);
      const [least, most] = [Math.min(...amounts), Math.max(...amounts)];
      const bottom = index * height + inset;
      for (const bubble of bubbles) {
        const share = most === least ? 0 : (bubble.opportunity - least) / (most - least);
        bubble.groupIndex = groupIndex;
        bubble.y = bottom + share * (height - 2 * inset);
      }
      return { key, y: bottom };
    });
}

/** Returns the middle of each month, where its name appears. */
export function getMonthTicks([first, last]: [Date, Date]): Date[] {
  const ticks: Date[] = [];
  for (const month = new Date(first); month <= last; month.setUTCMonth(month.getUTCMonth() + 1)) {
    const end = new Date(Date.UTC(month.getUTCFullYear(), month.getUTCMonth() + 1, 0));
    ticks.push(new Date(month.getTime() + Math.floor(end.getUTCDate() / 2 - 1) * 86_400_000));
  }
  return ticks;
}
