import { mapValues, omit } from 'lodash-es';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { lookUp } from '../../framework/metadata/look-up';
import type {
  FieldDefinition,
  FieldDefinitions,
  FilterOperators,
  ViewField,
} from '../../framework/metadata/metadata-types';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { keepFocus } from '../../ui/keep-focus';
import { StaticView } from '../../ui/static-view';
import type { TarvoViewOptions } from '../../ui/tarvo-view';
import {
  EMPTY_KEY,
  getOperatorType,
  isFilterWithoutOperatorWithValue,
  isSingleFieldNameFilter,
} from '../filters/filter-operators';
import { filterRowFields } from '../filters/filter-rows';
import { describeClause } from './describe-clause';
import { getValueControls } from './value-controls';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'filter-item': typeof FilterItemView;
  }
}

export interface FilterItemOptions extends TarvoViewOptions {
  model: TarvoBean;
  /** The module whose records are filtered. */
  filteredModule: string;
  filterableFields: FieldDefinitions;
  fieldsOperators: FilterOperators;
  /** The options for a field that holds user names. */
  users?: Record<string, string>;
  /** Called when the user removes the condition. */
  onDelete?: () => void;
}

/** A single condition of a filter: a field, an operator and a value to compare with. */
export class FilterItemView extends StaticView {
  declare options: FilterItemOptions;
  declare model: TarvoBean;
  override _stringType = 'filter-item';
  override template = 'filter-item';
  override className = 'filter-item';
  override fallbackFieldTemplate = 'edit';

  override events(own?: DomEvents): DomEvents {
    return super.events({ 'click .filter-item-header__delete': () => this.options.onDelete?.(), ...own });
  }

  override initialize(options: FilterItemOptions): void {
    super.initialize(options);
    this.name = this.action = 'edit';
    const { name, operator } = filterRowFields;
    this.listenTo(this.model, `change:${name}`, () => this.#keepOnly([name]));
    this.listenTo(this.model, `change:${operator}`, () => this.#keepOnly([name, operator]));
  }

  override isEditView(): boolean {
    return true;
  }

  /** A new field has different operators, and a new operator takes different values. */
  #keepOnly(names: string[]): void {
    const others = omit(this.model.attributes, names);
    this.model.set(
      mapValues(others, () => undefined),
      { silent: true, unset: true },
    );
    this.displayFields = this.getDisplayFields();
    this.render();
  }

  /** A new condition starts with the usual distance, or with the user's own currency. A saved one keeps its values. */
  override onBeforeRender(): void {
    super.onBeforeRender();
    for (const { name = '', default: preset } of this.displayFields) {
      if (preset && !this.model.has(name)) this.model.set({ [name]: preset }, { silent: true });
    }
    if (this.field?.type !== 'currency' || this.model.has('currency_id')) return;
    const { currency } = app;
    const currency_id = this.field.is_base_currency
      ? currency.getBaseCurrencyId()
      : currency.getUserCurrencyId();
    this.model.set({ currency_id }, { silent: true });
  }

  protected override _render(): void {
    keepFocus(this.$el, () => super._render());
  }

  get #fieldName(): string {
    return String(this.model.get(filterRowFields.name) ?? EMPTY_KEY);
  }

  get field(): FieldDefinition | undefined {
    return lookUp(this.options.filterableFields, this.#fieldName);
  }

  /** Describes a condition that was created elsewhere and has no controls here. */
  get fixedText(): string | undefined {
    const { filteredModule: module, filterableFields: fields, fieldsOperators: operators } = this.options;
    const clause: unknown = this.model.get('fixed_clause');
    return clause ? describeClause(membersOf(clause), { module, fields, operators }) : undefined;
  }

  override getDisplayFields(): ViewField[] {
    if (this.model?.get('fixed_clause')) return [];
    return [...this.getFieldNameDefs(), ...this.getOperatorDefs(), ...this.getValueDefs()];
  }

  getFieldNameDefs(): ViewField[] {
    const { filterableFields, filteredModule } = this.options;
    const labels = mapValues(filterableFields, ({ name, vname = name }) =>
      app.lang.get(vname, filteredModule),
    );
    const options = { [EMPTY_KEY]: '', ...labels };
    return [{ name: filterRowFields.name, label: 'LBL_FILTER_FIELD', type: 'enum', options }];
  }

  /** Some fields are a complete condition without an operator. */
  getOperatorDefs(): ViewField[] {
    const name = this.#fieldName;
    const isWhole = isSingleFieldNameFilter(name) || isFilterWithoutOperatorWithValue(name);
    if (name === EMPTY_KEY || isWhole) return [];
    const options = this.getOperatorsByFieldName(name);
    return [{ name: filterRowFields.operator, label: 'LBL_FILTER_OPERATOR', type: 'enum', options }];
  }

  getOperatorsByFieldName(name: string): Record<string, string> {
    const { filterableFields, fieldsOperators } = this.options;
    const operators = lookUp(fieldsOperators, getOperatorType(lookUp(filterableFields, name) ?? {}));
    return { [EMPTY_KEY]: '', ...mapValues(operators, (label) => this.describeOperator(label)) };
  }

  protected describeOperator(label: string): string {
    return app.lang.get(label, 'Filters');
  }

  getValueDefs(): ViewField[] {
    const { filteredModule: module, users } = this.options;
    const operator = String(this.model.get(filterRowFields.operator) ?? EMPTY_KEY);
    return getValueControls({ field: this.field, operator, module, users });
  }

  /** Marks text that its control can't read, such as a number in another format. Limits for records don't apply. */
  isValid(): Promise<boolean> {
    return this.model.doValidateAsync(this.displayFields.map(({ name = '', type }) => ({ name, type })));
  }
}

/** Checks all conditions, so that the user sees every error at once. */
export async function areValid(items: FilterItemView[]): Promise<boolean> {
  const results = await Promise.all(items.map((item) => item.isValid()));
  return results.every(Boolean);
}
