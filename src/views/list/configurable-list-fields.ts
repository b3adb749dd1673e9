import type { ViewField } from '../../framework/metadata/metadata-types';

/** The panels of a list item, and the editor's pool of fields that it doesn't show. */
export const PANELS_KEYS = {
  main: 'panel_main',
  sidebar: 'panel_sidebar',
  available: 'panel_available',
} as const;

export type PanelKey = (typeof PANELS_KEYS)[keyof typeof PANELS_KEYS];

/** Field types that no list item shows. */
export const unsupportedFieldTypes = ['encrypt', 'image', 'htmleditable'];

export interface ListPanel {
  name: PanelKey;
  /** Rows of fields. */
  fields: ViewField[][];
}

/** Which fields the items of a list show, and where. */
export interface ListLayout {
  panels: ListPanel[];
  fields: ViewField[];
  /** The user has chosen the fields; otherwise they follow from the server's list. */
  isSavedByUser: boolean;
}
