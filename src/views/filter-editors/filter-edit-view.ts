import { isPlainObject, pick, remove } from 'lodash-es';
import type { LeaveQuestion } from '../../app/screens/leave-check';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { lookUp } from '../../framework/metadata/look-up';
import type { FieldDefinitions, FilterOperators, ViewField } from '../../framework/metadata/metadata-types';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { FilterClause } from '../../framework/records/filter-clause';
import type { Attributes, SetOptions } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { StaticView } from '../../ui/static-view';
import type { ScreenData, TarvoViewOptions } from '../../ui/tarvo-view';
import { getFirstPanelFields } from '../../ui/view-field-lists';
import { EMPTY_KEY } from '../filters/filter-operators';
import {
  buildFilter,
  type FilterRow,
  filterRowFields,
  readRows,
  rowAttributes,
} from '../filters/filter-rows';
import type { FilterEditorData } from '../filters/filter-screens';
import type { FilterToSave } from '../filters/filters-manager';
import { readClauses } from '../filters/saved-filter';
import { areValid, FilterItemView } from './filter-item-view';
import { getFieldOperators, getFilterableFields } from './filterable-fields';
import { loadRelatedNames } from './related-names';
import { describeEdited, FIELD_PERMANENT, permanentField, SaveOrApply, serverField } from './save-or-apply';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'filter-edit': typeof FilterEditView;
  }
}

export interface FilterEditOptions extends TarvoViewOptions {
  data: ScreenData & FilterEditorData;
}

/** The screen for building a filter from conditions. */
export class FilterEditView extends StaticView {
  declare options: FilterEditOptions;
  declare model: TarvoBean;
  override _stringType = 'filter-edit';
  override template = 'filter-edit';
  override className = 'view__edit view__filter-edit';
  override fallbackFieldTemplate = 'edit';
  override _bodyScroll = true;

  /** The filter is new. */
  isCreate = false;
  /** The module whose records are filtered. */
  filteredModule = '';
  fieldsOperators: FilterOperators = {};
  filterableFields: FieldDefinitions = {};
  /** The conditions. Each record holds the attributes of a row. */
  rows!: BeanCollection;
  #saveOrApply!: SaveOrApply;
  #items: FilterItemView[] = [];

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .filter-action--add': this.addNewFilter,
      'click .delete': () => this.#saveOrApply.delete(),
      ...own,
    });
  }

  override initialize(options: FilterEditOptions): void {
    const { filter, module } = options.data;
    this.filteredModule = module;
    this.fieldsOperators = this.getFieldOperators(module);
    this.filterableFields = this.getFilterableFields(module);
    this.isCreate = !filter.id;
    this.rows = app.data.createBeanCollection('Filters');
    options.model = app.data.createBean('Filters', describeEdited(filter, module));
    options.meta = app.metadata.getView('Filters', 'edit');
    super.initialize({ ...options, module: 'Filters' });
    this.name = this.action = 'edit';
    this.#saveOrApply = new SaveOrApply(this, this.model, module);
    this.#openRows(filter);
    if (this.isCreate) this.rows.add({ [filterRowFields.name]: EMPTY_KEY });
    this.listenTo(this.model, 'change', this.#onChange);
    this.listenTo(this.rows, `change:${filterRowFields.name}`, this.#nameAfterDistance);
    this.on('view:after:render', this.renderFilters);
  }

  getFieldOperators(module: string): FilterOperators {
    return getFieldOperators(module);
  }

  getFilterableFields(module: string): FieldDefinitions {
    return getFilterableFields(module, this.fieldsOperators);
  }

  /** Shows the conditions of the filter, even if it wasn't made in an editor. */
  #openRows({ filter_template, filter_definition }: Attributes): void {
    const clauses = readClauses(filter_template) ?? readClauses(filter_definition) ?? [];
    const rows = readRows(clauses, this.filterableFields, this.fieldsOperators);
    this.rows.reset(rows.map((row) => ({ ...row })));
    for (const row of this.rows)
      loadRelatedNames(row, lookUp(this.filterableFields, readRow(row).field_name));
  }

  /** The filter was also changed on another device, and its conditions are now those of the server. */
  #onChange(filter: TarvoBean, { method }: SetOptions): void {
    if (method !== 'read') return;
    this.#openRows(filter.attributes);
    this.renderFilters();
  }

  override isEditView(): boolean {
    return true;
  }

  override getDisplayFields(): ViewField[] {
    return [permanentField, ...getFirstPanelFields(this.meta), serverField];
  }

  // The conditions

  renderFilters(): void {
    for (const item of this.#items) item.dispose();
    this.#items = [];
    for (const row of this.rows) this.#appendItem(row);
  }

  override getViews(): FilterItemView[] {
    return this.#items;
  }

  #appendItem(row: TarvoBean): void {
    const item = this.createItem(row);
    this.#items.push(item);
    this.$('.filters-items').append(item.el);
    item.render();
  }

  createItem(row: TarvoBean): FilterItemView {
    return app.view.createView({
      name: FilterItemView,
      model: row,
      module: 'Filters',
      filteredModule: this.filteredModule,
      filterableFields: this.filterableFields,
      fieldsOperators: this.fieldsOperators,
      context: this.context,
      onDelete: () => {
        this.rows.remove(row);
        for (const item of remove(this.#items, ({ model }) => model === row)) item.dispose();
      },
    });
  }

  addNewFilter(): void {
    // The other conditions keep what the user has typed, even if it isn't valid yet.
    this.#appendItem(this.rows.add({ [filterRowFields.name]: EMPTY_KEY }));
    this.#items.at(-1)?.el.scrollIntoView({ block: 'nearest' });
  }

  /** An applied filter has no name from the user. If it starts with the distance, it is named after the distance. */
  #nameAfterDistance(row: TarvoBean): void {
    if (this.model.get(FIELD_PERMANENT) || row !== this.rows.at(0)) return;
    const isByDistance = row.get(filterRowFields.name) === '$distance';
    const [, word] = String(this.model.get('name')).split(' ');
    const isNamedSo = word === app.lang.get('LBL_MAP_DISTANCE').toLowerCase();
    if (isByDistance === isNamedSo) return;
    const base = isByDistance ? app.lang.get('LBL_FILTER_MY_DISTANCE_FILTER') : undefined;
    this.model.set(this.options.data.getDefaultFilterName(base));
  }

  // Saving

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
    return {
      name: String(this.model.get('name') ?? ''),
      module_name: this.filteredModule,
      ...buildFilter(this.rows.map(readRow), this.filterableFields),
    };
  }

  areConditionsValid(): Promise<boolean> {
    return areValid(this.#items);
  }

  protected override _dispose(): void {
    for (const item of this.#items) item.dispose();
    super._dispose();
  }
}

/** Reads the condition from a record of the editor. */
function readRow({ attributes }: TarvoBean): FilterRow {
  const { field_name, field_operator, fixed_clause } = attributes;
  return {
    ...pick(attributes, rowAttributes),
    field_name: String(field_name ?? EMPTY_KEY),
    field_operator: String(field_operator ?? EMPTY_KEY),
    fixed_clause: isClause(fixed_clause) ? fixed_clause : undefined,
  };
}

function isClause(value: unknown): value is FilterClause {
  return isPlainObject(value);
}
