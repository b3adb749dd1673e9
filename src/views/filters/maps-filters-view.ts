import { app } from '../../framework/app';
import { getDistanceUnitLabel } from './distance';
import type { FilterEditorName } from './filter-screens';
import { FiltersView } from './filters-view';
import type { ListOrder } from './list-order';
import { ALL_RECORDS } from './ready-filters';
import type { SavedFilter } from './saved-filter';

/** The bar above the records nearby. The nearest ones come first. */
export class MapsFiltersView extends FiltersView {
  override _stringType = 'maps-filters';

  /** The user's own filters, and all records within the default distance. */
  override _getAvailableFilters(): SavedFilter[] {
    const filters = super._getAvailableFilters();
    const { defaultMapRadius } = app.config.korvelMaps;
    const name = `${this.modulePlural} ${defaultMapRadius} ${getDistanceUnitLabel() ?? ''}`.trim();
    return filters.flatMap((filter) => {
      if (filter.id === ALL_RECORDS) return { ...filter, name };
      return filter.custom ? filter : [];
    });
  }

  override getListOrder(): ListOrder {
    if (!super.getListOrder().order) return { fields: [] };
    const name = 'maps_distance';
    return {
      fields: [{ name, label: app.lang.get('LBL_MAP_DISTANCE') }],
      order: { field: name, direction: 'asc' },
    };
  }

  override get editorType(): FilterEditorName {
    return 'maps-filter-edit-view';
  }
}
