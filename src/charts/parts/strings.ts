export interface MenuStrings {
  /** The texts of the link that closes an open menu, and of the link that opens it. */
  close: string;
  open: string;
  noLabel?: string;
}

/** The fixed texts of a chart. */
export interface ChartStrings {
  legend: MenuStrings;
  controls: MenuStrings;
  tooltip: Record<'amount' | 'count' | 'date' | 'group' | 'key' | 'percent', string>;
  noData: string;
  noLabel: string;
  displayError: string;
  /** Returns the text at a path ("tooltip.percent"), or the path itself if there is no text. */
  translate(path: string): string;
}

/** Custom texts for a chart. All groups are optional. */
export type StringChanges = {
  [Name in keyof ChartStrings]?: ChartStrings[Name] extends string ? string : Partial<ChartStrings[Name]>;
};

const createDefaults = () => ({
  legend: { close: 'Hide legend', open: 'Show legend', noLabel: 'undefined' },
  controls: { close: 'Hide controls', open: 'Show controls' },
  tooltip: {
    amount: 'Amount',
    count: 'Count',
    date: 'Date',
    group: 'Group',
    key: 'Key',
    percent: 'Percent',
  },
  noData: 'No Data Available.',
  noLabel: 'undefined',
  displayError: 'The chart cannot be displayed due to its configuration.',
});

/** Returns the texts of a chart: the defaults with the changes applied. */
export function language(changes: StringChanges = {}): ChartStrings {
  const strings = createDefaults();
  merge(strings, changes);
  return Object.assign(strings, { translate: (path: string) => findText(strings, path) });
}

/** Only replaces a text with another text. */
function merge(strings: object, changes: object): void {
  for (const [name, change] of Object.entries(changes)) {
    const known: unknown = Reflect.get(strings, name);
    if (typeof change === 'string') Reflect.set(strings, name, change);
    else if (isGroup(change) && typeof known !== 'string') {
      const group = isGroup(known) ? known : {};
      merge(group, change);
      Reflect.set(strings, name, group);
    }
  }
}

function findText(strings: object, path: string): string {
  const [name = '', part, ...rest] = path.split('.');
  const found: unknown = Reflect.get(strings, name);
  if (typeof found === 'string') return found;
  const text: unknown = isGroup(found) && part && rest.length === 0 && Reflect.get(found, part);
  return typeof text === 'string' ? text : path;
}

const isGroup = (value: unknown): value is object =>
  typeof value === 'object' && value !== null && !(value instanceof Date);
