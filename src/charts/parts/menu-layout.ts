interface EntryPlace {
  /** The start of the entry's space, and the part of it that the entry can fill. */
  start: number;
  span: number;
  row: number;
}

export interface MenuLayout {
  places: EntryPlace[];
  rows: number;
  width: number;
}

/** Arranges entries in as many columns as fit. Each column is as wide as its widest entry. */
export function layOutColumns(cells: readonly number[], gutter: number, available: number): MenuLayout {
  let count = cells.length;
  let widths = measureColumns(cells, count);
  while (count > 1 && sum(widths) - gutter >= available) {
    count -= 1;
    widths = measureColumns(cells, count);
  }
  const starts = widths.map((_width, column) => sum(widths.slice(0, column)));
  return {
    places: cells.map((_cell, index) => {
      const column = index % count;
      const [start = 0, width = 0] = [starts[column], widths[column]];
      return { start, span: width - gutter, row: Math.floor(index / count) };
    }),
    rows: Math.ceil(cells.length / count),
    width: sum(widths) - gutter,
  };
}

/** Arranges entries one after the other and wraps them like words. */
export function layOutLines(cells: readonly number[], gutter: number, available: number): MenuLayout {
  let start = 0;
  let row = 0;
  const places = cells.map((cell) => {
    const span = cell - gutter;
    if (start > 0 && start + span > available) {
      start = 0;
      row += 1;
    }
    const place = { start, span, row };
    start += cell;
    return place;
  });
  return { places, rows: row + 1, width: Math.max(...places.map((place) => place.start + place.span)) };
}

function measureColumns(cells: readonly number[], count: number): number[] {
  const widths = new Array<number>(count).fill(0);
  for (const [index, cell] of cells.entries()) {
    widths[index % count] = Math.max(widths[index % count] ?? 0, cell);
  }
  return widths;
}

const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0);
