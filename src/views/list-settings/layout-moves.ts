import { dropRightWhile, mapValues, sortBy } from 'lodash-es';
import { type LayoutField, type ListLayout, PANELS_KEYS, type PanelKey } from '../list/list-layout';

/** A field as the user moves it. */
export interface FieldBadge {
  name: string;
  label: string;
}

/** The rows of each panel, and in one row the pool of fields that the items don't show. */
export type Arrangement = Record<PanelKey, FieldBadge[][]>;

/** A place in front of the badge with that index. A row that isn't there yet is made. */
export interface FieldPlace {
  panel: PanelKey;
  row: number;
  /** The end of the row when not given. */
  index?: number;
}

const { main, sidebar, available } = PANELS_KEYS;
export const POOL: FieldPlace = { panel: available, row: 0, index: 0 };

/** The layout with the fields that there are; all that it doesn't show is in the pool, by label. */
export function arrange({ panels }: Pick<ListLayout, 'panels'>, fields: FieldBadge[]): Arrangement {
  const known = new Map(fields.map((field) => [field.name, field]));
  const getRows = (name: PanelKey) =>
    panels
      .find((panel) => panel.name === name)
      ?.fields.map((row) => row.flatMap((field) => known.get(field.name) ?? [])) ?? [];
  const shown = { [main]: getRows(main), [sidebar]: getRows(sidebar) };
  const names = new Set(getFields(shown).map(({ name }) => name));
  const rest = fields.filter(({ name }) => !names.has(name));
  return { ...shown, [available]: [sortBy(rest, ({ label }) => label.toUpperCase())] };
}

function getFields(rows: Partial<Arrangement>): FieldBadge[] {
  return Object.values(rows).flat(2);
}

/** Takes a field from wherever it is to another place. */
export function moveField(
  arrangement: Arrangement,
  name: string,
  { panel, row, index }: FieldPlace,
): Arrangement {
  const field = getFields(arrangement).find((each) => each.name === name);
  if (!field) return arrangement;
  const former = arrangement[panel][row] ?? [];
  // The field may have stood before the place, which then moves up.
  const before = former.slice(0, index).filter((each) => each !== field);
  const moved = mapValues(arrangement, (rows) =>
    rows.map((fields) => fields.filter((each) => each !== field)),
  );
  const rest = (moved[panel][row] ?? []).slice(before.length);
  const rows = [...moved[panel]];
  rows[row] = [...before, field, ...rest];
  return dropEmptyRows({ ...moved, [panel]: rows });
}

/** The side ends with its last field; elsewhere an empty row leaves a gap that the user may want. */
function dropEmptyRows(arrangement: Arrangement): Arrangement {
  return { ...arrangement, [sidebar]: dropRightWhile(arrangement[sidebar], (row) => !row.length) };
}

/** Puts two fields in each other's place. */
export function swapFields(arrangement: Arrangement, ...names: [string, string]): Arrangement {
  const [first, second] = names.map((name) => getFields(arrangement).find((each) => each.name === name));
  if (!first || !second) return arrangement;
  const swap = (field: FieldBadge) => (field === first ? second : field === second ? first : field);
  return mapValues(arrangement, (rows) => rows.map((row) => row.map(swap)));
}

/** Whether the items would show anything. */
export function hasShownFields(arrangement: Arrangement): boolean {
  return [arrangement[main], arrangement[sidebar]].flat(2).length > 0;
}

/** The layout that the arrangement stands for. Its fields go from row to row, each from start to end. */
export function toLayout(arrangement: Arrangement, isSavedByUser: boolean): ListLayout {
  const toField = ({ name }: FieldBadge): LayoutField => ({ name });
  const toRows = (panel: PanelKey) => arrangement[panel].map((row) => row.map(toField));
  const panels = [main, sidebar].map((name) => ({ name, fields: toRows(name) }));
  const count = Math.max(...panels.map(({ fields }) => fields.length));
  const rows = Array.from({ length: count }, (_, row) => panels.flatMap(({ fields }) => fields[row] ?? []));
  return { panels, fields: rows.flat(), isSavedByUser };
}
