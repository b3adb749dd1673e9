import { groupBy, times } from 'lodash-es';
import type { ViewField } from '../../framework/metadata/metadata-types';

/** The panels of a list item, and the editor's pool of unused fields. */
export const PANELS_KEYS = {
  main: 'panel_main',
  sidebar: 'panel_sidebar',
  available: 'panel_available',
} as const;

export type PanelKey = (typeof PANELS_KEYS)[keyof typeof PANELS_KEYS];

export type LayoutField = ViewField & { name: string };

export interface ListPanel {
  name: PanelKey;
  /** Rows of fields. A row can be empty. */
  fields: LayoutField[][];
}

/** The fields that the items of a list show, and their positions. */
export interface ListLayout {
  panels: ListPanel[];
  fields: LayoutField[];
  /** The user has arranged the fields. Otherwise they come from the server's list view. */
  isSavedByUser: boolean;
}

interface RowRules {
  /** Maximum number of fields in a row ... */
  maxFieldsInRow: number;
  /** ... and how many of them a default layout uses. */
  maxInitFieldsInRow: number;
}

export interface PanelRules extends RowRules {
  maxRows: number;
  /** Special rules for single rows, by index. */
  rows?: Record<number, RowRules>;
}

const COMMON_RULES: PanelRules = { maxRows: 4, maxFieldsInRow: 1, maxInitFieldsInRow: 0 };

const PANEL_RULES: Record<PanelKey, PanelRules> = {
  panel_main: {
    ...COMMON_RULES,
    maxFieldsInRow: 6,
    maxInitFieldsInRow: 2,
    rows: { 0: { maxFieldsInRow: 1, maxInitFieldsInRow: 1 } },
  },
  panel_sidebar: { ...COMMON_RULES, maxInitFieldsInRow: 1 },
  panel_available: { ...COMMON_RULES, maxFieldsInRow: 999 },
};

export function getPanelRules(panel: PanelKey): PanelRules {
  return PANEL_RULES[panel];
}

export function getRowRules(panel: PanelKey, row: number): RowRules {
  const rules = getPanelRules(panel);
  return rules.rows?.[row] ?? rules;
}

const SHOWN_PANELS = [PANELS_KEYS.main, PANELS_KEYS.sidebar];

/** The positions of a default layout in the order in which they are filled: row by row, from start to end. */
const PLACES = times(COMMON_RULES.maxRows).flatMap((row) =>
  SHOWN_PANELS.flatMap((panel) => times(getRowRules(panel, row).maxInitFieldsInRow, () => ({ panel, row }))),
);

/** Puts each field in the next free position. Leaves out fields that don't fit. */
export function arrangeFields(names: string[]): ListPanel[] {
  const placed = names.slice(0, PLACES.length).map((name, index) => ({ name, ...PLACES[index] }));
  return SHOWN_PANELS.map((panel) => {
    const rows = groupBy(
      placed.filter((field) => field.panel === panel),
      'row',
    );
    return { name: panel, fields: Object.values(rows).map((row) => row.map(({ name }) => ({ name }))) };
  });
}

/** Returns the panels with their fields replaced. Removes fields for which the callback returns nothing. */
export function mapPanelFields(
  panels: ListPanel[],
  convert: (field: LayoutField) => LayoutField | undefined,
): ListPanel[] {
  return panels.map((panel) => ({
    ...panel,
    fields: panel.fields.map((row) => row.flatMap((field) => convert(field) ?? [])),
  }));
}
