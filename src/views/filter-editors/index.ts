import type { Area } from '../../ui/areas/area';
import { FilterEditView } from './filter-edit-view';
import { FilterItemView } from './filter-item-view';
import { GlobalSearchFilterEditView } from './global-search-filter-edit-view';
import { MapsFilterEditView } from './maps-filter-edit-view';
import { RuntimeFiltersEditView, RuntimeFiltersItemView, RuntimeFiltersView } from './runtime-filters-view';
import './filter-editors.css';

/** The screens for creating and editing filters. */
const filterEditors: Area = {
  views: [
    { baseType: 'filter-edit', cmp: FilterEditView },
    { baseType: 'filter-item', cmp: FilterItemView },
    { baseType: 'global-search-filter-edit-view', cmp: GlobalSearchFilterEditView },
    { baseType: 'maps-filter-edit-view', cmp: MapsFilterEditView },
    { baseType: 'runtime-filters', cmp: RuntimeFiltersView },
    { baseType: 'runtime-filters-edit', cmp: RuntimeFiltersEditView },
    { baseType: 'runtime-filters-item', cmp: RuntimeFiltersItemView },
  ],
  templates: import.meta.glob('./*.hbs', { eager: true, import: 'default' }),
};
export default filterEditors;
