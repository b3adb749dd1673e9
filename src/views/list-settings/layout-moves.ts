import { dropRightWhile, mapValues, sortBy } from 'lodash-es';
import { type LayoutField, type ListLayout, PANELS_KEYS, type PanelKey } from '../list/list-layout';

/** A field that the user can move. */
export interface FieldBadge {
  name: string;
  label: string;
}

/** The rows of each panel, and the pool of unused fields in a single row. */
export type Arrangement = Record<PanelKey, FieldBadge[][]>;

/** The position before the badge with this index. Creates missing rows. */
export interface FieldPlace {
  panel: PanelKey;
  row: number;
  /** By default the end of the row. */
  index?: number;
}

const { main, sidebar, available } = PANELS_KEYS;
export const POOL: FieldPlace = { panel: available, row: 0, index: 0 };

/** Arranges the existing fields according to the layout. Puts all others in the pool, sorted by label. */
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

/** Moves a field to another position. */
export function moveField(
  arrangement: Arrangement,
  name: string,
  { panel, row, index }: FieldPlace,
): Arrangement {
  const field = getFields(arrangement).find((each) => each.name === name);
  if (!field) return arrangement;
  const former = arrangement[panel][row] ?? [];
  // If the field was in the same row before this position, the position moves up.
  const before = former.slice(0, index).filter((each) => each !== field);
  const moved = mapValues(arrangement, (rows) =>
    rows.map((fields) => fields.filter((each) => each !== field)),
  );
  const rest = (moved[panel][row] ?? []).slice(before.length);
  const rows = [...moved[panel]];
  rows[row] = [...before, field, ...rest];
  return dropEmptyRows({ ...moved, [panel]: rows });
}

/** The side panel ends with its last field. In the main panel, the user may want an empty row as a gap. */
function dropEmptyRows(arrangement: Arrangement): Arrangement {
  return { ...arrangement, [sidebar]: dropRightWhile(arrangement[sidebar], (row) => !row.length) };
}

/** Swaps two fields. */
export function swapFields(arrangement: Arrangement, ...names: [string, string]): Arrangement {
  const [first, second] = names.map((name) => getFields(arrangement).find((each) => each.name === name));
  if (!first || !second) return arrangement;
  const swap = (field: FieldBadge) => (field === first ? second : field === second ? first : field);
  return mapValues(arrangement, (rows) => rows.map((row) => row.map(swap)));
}

/** True if the items would show at least one field. */
export function hasShownFields(arrangement: Arrangement): boolean {
  return [arrangement[main], arrangement[sidebar]].flat(2).length > 0;
}

/** Converts the arrangement to a layout. The fields are in reading order: by row, from start to end. */
export function toLayout(arrangement: Arrangement, isSavedByUser: boolean): ListLayout {
  const toField = ({ name }: FieldBadge): LayoutField => ({ name });
  const toRows = (panel: PanelKey) => arrangement[panel].map((row) => row.map(toField));
  const panels = [main, sidebar].map((name) => ({ name, fields: toRows(name) }));
  const count = Math.max(...panels.map(({ fields }) => fields.length));
  const rows = Array.from({ length: count }, (_, row) => panels.flatMap(({ fields }) => fields[row] ?? []));
  return { panels, fields: rows.flat(), isSavedByUser };
}
