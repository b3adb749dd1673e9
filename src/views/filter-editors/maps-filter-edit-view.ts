import { mapValues } from 'lodash-es';
import { getMappedModules } from '../../app/utils/maps';
import { app } from '../../framework/app';
import type { ViewField } from '../../framework/metadata/metadata-types';
import type { Attributes } from '../../framework/records/model';
import { getDefaultUnit } from '../filters/distance';
import type { FilterToSave } from '../filters/filters-manager';
import { GlobalSearchFilterEditView, getPlural, nameField } from './global-search-filter-edit-view';
import { permanentField } from './save-or-apply';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'maps-filter-edit-view': typeof MapsFilterEditView;
  }
}

const UNITS: Record<string, string> = { miles: 'LBL_MAP_UNIT_TYPE_MILES', km: 'LBL_MAP_UNIT_TYPE_KM' };
const DISTANCES = ['5', '10', '25', '50', '75', '100', '125', '150', '200', '250'];
const FARTHEST = '250';

/** Conditions for the records nearby. */
const KINDS = {
  all: 'LBL_LISTVIEW_FILTER_ALL',
  $favorite: 'LBL_FAVORITES_FILTER',
  $owner: 'LBL_ASSIGNED_TO_ME',
  $tracker: 'LBL_RECENTLY_VIEWED',
  date_entered: 'LBL_NEW_RECORDS',
};

/** The screen for choosing which records to look for near another one, and how far away. */
export class MapsFilterEditView extends GlobalSearchFilterEditView {
  override _stringType = 'maps-filter-edit-view';
  override readonly namingFields = ['available_modules', 'unitType', 'radius'];

  override readParams(params: Record<string, unknown>, module: string): Attributes {
    const { filterBy = 'all', unitType = getDefaultUnit(), radius } = params;
    return {
      available_modules: params.module || module,
      filter_by: filterBy,
      unitType,
      radius: DISTANCES.find((distance) => distance === String(radius)) ?? FARTHEST,
    };
  }

  override getDisplayFields(): ViewField[] {
    const module = this.#get('available_modules');
    const kinds = mapValues(KINDS, (label) => app.lang.get(label, 'Filters', { module: getPlural(module) }));
    const distances = DISTANCES.map((distance) => [distance, this.#nameDistance(distance)]);
    const readable = getMappedModules().filter((each) => app.acl.hasAccess('read', each));
    const modules = readable.map((each) => [each, getPlural(each)]);
    return [
      permanentField,
      nameField,
      toChoice('available_modules', 'LBL_MODULE', Object.fromEntries(modules)),
      toChoice('filter_by', 'LBL_MAP_FILTER_BY', kinds),
      toChoice('unitType', 'LBL_MAP_UNIT_TYPE', UNITS),
      toChoice('radius', 'LBL_MAPS_RADIUS_INPUT', Object.fromEntries(distances)),
    ];
  }

  #get(name: string): string {
    return String(this.model.get(name) ?? '');
  }

  #nameDistance(distance: string): string {
    return `${distance} ${app.lang.get(UNITS[this.#get('unitType')] ?? '')}`;
  }

  override getSummary(): string {
    return `${getPlural(this.#get('available_modules'))} ${this.#nameDistance(this.#get('radius'))}`;
  }

  override describeFilter(): FilterToSave {
    return {
      name: this.#get('name'),
      view: 'maps-filters',
      params: {
        filterBy: this.#get('filter_by'),
        module: this.#get('available_modules'),
        unitType: this.#get('unitType'),
        radius: this.#get('radius'),
      },
    };
  }
}

function toChoice(name: string, label: string, options: Record<string, string>): ViewField {
  return { name, label, type: 'enum', placeholder: app.lang.get('LBL_SELECT_PARAM'), options };
}
