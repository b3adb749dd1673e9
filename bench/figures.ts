/** A row of the table. */
export interface Figure {
  what: string;
  value: number;
  unit?: 'ms' | 'kB';
  /** The value for comparison. */
  yardstick?: { what: string; value: number };
  /** The upper limit for the value, or for its ratio to the yardstick. */
  goal?: number;
}

/**
 * Reaching the goal already counts as a miss: 300 ms against a yardstick of 150 ms is a ratio of
 * 2, and misses a goal of 2. Without a goal, no finite value can miss.
 */
export function misses({ value, yardstick, goal = Infinity }: Figure): boolean {
  return (yardstick ? value / yardstick.value : value) >= goal;
}

export function printFigures(figures: Figure[]): void {
  const rows = figures.map((figure) => {
    const { what, value, unit = '', yardstick, goal } = figure;
    // Small amounts keep one decimal: 3.14 becomes 3.1, but 12.6 becomes 13.
    const write = (amount: number) =>
      `${amount < 10 ? Number(amount.toFixed(1)) : Math.round(amount)} ${unit}`;
    const times = (factor: number) => `${Number(factor.toPrecision(3))} x`;
    const limit = goal === undefined ? '' : `below ${yardstick ? times(goal) : write(goal)}`;
    return [
      what,
      write(value),
      yardstick ? `${yardstick.what}: ${write(yardstick.value)}` : '',
      yardstick ? times(value / yardstick.value) : '',
      misses(figure) ? `${limit}: MISSED` : limit,
    ];
  });
  const table = [['', 'measured', 'yardstick', 'ratio', 'goal'], ...rows];
  const widths = table.reduce<number[]>(
    (most, row) => row.map((text, i) => Math.max(text.length, most[i] ?? 0)),
    [],
  );
  for (const row of table) {
    const cells = row.map((text, index) => text.padEnd(widths[index] ?? 0));
    console.log(cells.join('  ').trimEnd());
  }
}

/**
 * Sorts a copy, so the caller's list keeps its order. For 11 values it takes the one at index 5,
 * for an even number the upper of the middle two, and for none it returns NaN.
 */
export function median(values: number[]): number {
  return [...values].sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN;
}
