import { pickBy, sortBy } from 'lodash-es';
import type { LeaveQuestion } from '../../app/screens/leave-check';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { ViewField } from '../../framework/metadata/metadata-types';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { keepFocus } from '../../ui/keep-focus';
import { StaticView } from '../../ui/static-view';
import type { FilterToSave } from '../filters/filters-manager';
import { getSearchEnabledModules } from '../list/search-modules';
import type { FilterEditOptions } from './filter-edit-view';
import { describeEdited, permanentField, SaveOrApply } from './save-or-apply';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'global-search-filter-edit-view': typeof GlobalSearchFilterEditView;
  }
}

/** The other conditions of a search: request parameters and their labels. */
const FACETS = {
  modified_by_me: 'LBL_FACET_MODIFIED_BY_ME',
  favorites: 'LBL_FACET_MY_FAVORITES',
  my_items: 'LBL_FACET_ASSIGNED_TO_ME',
  created_by_me: 'LBL_FACET_CREATED_BY_ME',
};

export const nameField: ViewField = { name: 'name', label: 'LBL_FILTER_NAME', type: 'text', required: true };

/** The screen for narrowing the search in all modules. */
export class GlobalSearchFilterEditView extends StaticView {
  declare options: FilterEditOptions;
  declare model: TarvoBean;
  override _stringType = 'global-search-filter-edit-view';
  override template = 'filter-edit';
  override className = 'view__edit view__filter-edit';
  override fallbackFieldTemplate = 'edit';
  override _bodyScroll = true;
  /** This editor has no rows of conditions. */
  readonly showOnlyDisplayFields = true;
  /** These fields determine the name of an applied filter. Other fields can depend on them. */
  readonly namingFields: string[] = ['available_modules'];
  #saveOrApply!: SaveOrApply;

  override events(own?: DomEvents): DomEvents {
    return super.events({ 'click .delete': () => this.#saveOrApply.delete(), ...own });
  }

  override initialize(options: FilterEditOptions): void {
    const { filter, module } = options.data;
    options.model = app.data.createBean('Filters', {
      ...describeEdited(filter, module),
      ...this.readParams(filter.params ?? {}, module),
    });
    super.initialize({ ...options, module: 'Filters' });
    this.name = this.action = 'edit';
    this.#saveOrApply = new SaveOrApply(this, this.model, module);
    const changes = this.namingFields.map((name) => `change:${name}`).join(' ');
    this.listenTo(this.model, changes, this.#update);
  }

  #update(): void {
    this.displayFields = this.getDisplayFields();
    keepFocus(this.$el, () => this.render());
  }

  /** Converts a filter's parameters to values of the form. */
  readParams(params: Record<string, unknown>, _module: string): Attributes {
    return {
      available_modules: params.available_modules,
      additional_params: Object.keys(FACETS).filter((facet) => params[facet]),
    };
  }

  override isEditView(): boolean {
    return true;
  }

  override getDisplayFields(): ViewField[] {
    const modules = sortBy(getSearchEnabledModules());
    return [
      permanentField,
      nameField,
      {
        name: 'available_modules',
        label: 'LBL_SELECT_MODULES',
        type: 'multienum',
        options: Object.fromEntries(modules.map((module) => [module, getPlural(module)])),
      },
      {
        name: 'additional_params',
        label: 'LBL_SELECT_ADDITIONAL_PARAMS',
        type: 'multienum',
        options: FACETS,
      },
    ];
  }

  /** An applied filter is named after its conditions. */
  onModeShown(isPermanent: boolean): void {
    if (isPermanent) return;
    this.model.set(
      'name',
      app.lang.get('LBL_FILTER_MY_FILTER_BY', undefined, { filters: this.getSummary() }),
    );
  }

  getSummary(): string {
    return this.#modules.map(getPlural).join(', ');
  }

  get #modules(): string[] {
    const modules = this.model.get('available_modules');
    return Array.isArray(modules) ? modules.map(String) : [];
  }

  override onAfterShow(): void {
    super.onAfterShow();
    this.#saveOrApply.show();
  }

  onHeaderSaveClick(): boolean {
    this.#saveOrApply.finish();
    return true;
  }

  onBeforeLeave(question: LeaveQuestion): void {
    this.#saveOrApply.leaveGuard.answer(question);
  }

  describeFilter(): FilterToSave {
    const chosen = this.model.get('additional_params');
    const facets = pickBy(FACETS, (_label, facet) => Array.isArray(chosen) && chosen.includes(facet));
    const params = Object.fromEntries(Object.keys(facets).map((facet) => [facet, true]));
    return {
      name: String(this.model.get('name') ?? ''),
      params: { ...params, available_modules: this.#modules },
    };
  }
}

export function getPlural(module: string): string {
  return app.lang.getModuleName(module, { plural: true });
}
