import type { ViewDefinition } from '../../ui/container/view-definition';
import type { SelectionListOptions } from './selection-list-view';

/** The type of a picker: records with search and filters, a fixed set, or only the opener's options. */
export type PickerPreset = 'base' | 'staticItems' | 'none';

interface PresetRow {
  /** Overrides the options of the screen. */
  self?: Pick<SelectionListOptions, 'isFilterEnabled' | 'isSearchEnabled'>;
  /** Overrides the definition of the list inside. */
  innerList?: ViewDefinition;
}

export const PRESETS: Record<PickerPreset, PresetRow> = {
  base: {
    self: { isFilterEnabled: true, isSearchEnabled: true },
    innerList: { isPtrEnabled: true },
  },
  staticItems: {
    self: { isFilterEnabled: false, isSearchEnabled: false },
    innerList: {
      isPtrEnabled: false,
      listItemTpl: 'list-item-picker',
      listItemDataProvider: 'list-item-picker',
      className: 'view__list list-picker scroll',
    },
  },
  none: {},
};
