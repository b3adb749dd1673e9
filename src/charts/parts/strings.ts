export interface MenuStrings {
  /** The link of a folded menu that is open, and of one that is closed. */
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
  /** The text at a path ("tooltip.percent"), or the path when there is none. */
  translate(path: string): string;
}

/** Other texts for a chart; whole groups needn't be given. */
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

/** The texts of a chart, with others laid over the usual ones. */
export function language(changes: StringChanges = {}): ChartStrings {
  const strings = createDefaults();
  merge(strings, changes);
  return Object.assign(strings, { translate: (path: string) => findText(strings, path) });
}

/** Only a text replaces a text. */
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
