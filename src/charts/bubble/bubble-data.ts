import type { PreparedData } from '../base/chart';
import type { PlottedPoint, PlottedSeries } from '../scatter/scatter-model';
import { isValidDate, parseDatetime } from '../utility/dates';
import { toAmount } from '../utility/numbers';

/** A record as callers give it: with a date as `x` and an amount as `y`. */
export interface BubbleItem {
  x?: unknown;
  y?: unknown;
  classes?: string;
  color?: string;
  /** Whatever else it has, for the rules and for tooltips. */
  [field: string]: unknown;
}

/** A record in the drawing: its height is the place of its amount in its band. */
export type Bubble = BubbleItem & PlottedPoint & { x: Date; y: number; opportunity: number };

export type BubbleSeries = PlottedSeries<Bubble>;

/** A row of the plot, with the least height of its bubbles. */
export interface Band {
  key: unknown;
  y: number;
}

interface Rules {
  /** Gives the row of a record, and the series that it is coloured by. */
  groupBy: (item: BubbleItem) => unknown;
  filterBy: (item: BubbleItem) => unknown;
  /** Bubbles keep so far away from the edges of their row. */
  radius: number;
  disabled: readonly boolean[];
}

export interface PreparedBubbles extends PreparedData<BubbleSeries> {
  all: BubbleSeries[];
  bands: Band[];
  /** The first day of the first month, and the last day of the last one. */
  months: [first: Date, last: Date];
}

/** All rows together are so high. */
const HEIGHT = 1000;

/** Groups records into rows and series. Those without a readable date are left out. */
export function prepareBubbles(items: readonly BubbleItem[], rules: Rules): PreparedBubbles {
  const { groupBy, filterBy, disabled } = rules;
  const bubbles = items.flatMap((item) => {
    const x = parseDatetime(item.x);
    const amount = toAmount(item.opportunity ?? item.y);
    return isValidDate(x) ? [{ ...item, x, y: 0, opportunity: amount }] : [];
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
  const times = bubbles.map(({ x }) => x.getTime());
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
    // The height isn't known yet: rules read the amount.
    const key = getKey({ ...bubble, y: bubble.opportunity });
    groups.set(key, [...(groups.get(key) ?? []), bubble]);
  }
  return groups;
}

/** Lets the rows with the largest sums lie highest, and places bubbles in their row by their amounts. */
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

/** The middle of each month, where its name stands. */
export function getMonthTicks([first, last]: [Date, Date]): Date[] {
  const ticks: Date[] = [];
  for (const month = new Date(first); month <= last; month.setUTCMonth(month.getUTCMonth() + 1)) {
    const end = new Date(Date.UTC(month.getUTCFullYear(), month.getUTCMonth() + 1, 0));
    ticks.push(new Date(month.getTime() + Math.floor(end.getUTCDate() / 2 - 1) * 86_400_000));
  }
  return ticks;
}
