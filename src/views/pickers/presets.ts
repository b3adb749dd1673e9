import type { ViewDefinition } from '../../ui/container/view-definition';
import type { SelectionListOptions } from './selection-list-view';

/** What a choice is made from: records with all that helps to find them, a fixed set, or as the opener says. */
export type PickerPreset = 'base' | 'staticItems' | 'none';

interface PresetRow {
  /** Laid over the options of the screen. */
  self?: Pick<SelectionListOptions, 'isFilterEnabled' | 'isSearchEnabled'>;
  /** Laid over the definition of the list inside. */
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
      className: 'view__list list-picker',
    },
  },
  none: {},
};
