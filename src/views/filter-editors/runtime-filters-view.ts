import { isEmpty, omitBy } from 'lodash-es';
import { closeKeyboard } from '../../app/device/close-keyboard';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { FieldDefinition, FilterOperators } from '../../framework/metadata/metadata-types';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { ContainerView } from '../../ui/container/container-view';
import type { ViewDefinition } from '../../ui/container/view-definition';
import { StaticView } from '../../ui/static-view';
import type { ScreenData, TarvoViewOptions } from '../../ui/tarvo-view';
import {
  EMPTY_KEY,
  isBetweenOperator,
  isDateRangeOperator,
  isDayCountOperator,
  isOperatorWithoutValue,
} from '../filters/filter-operators';
import { filterRowFields } from '../filters/filter-rows';
import { areValid, type FilterItemOptions, FilterItemView } from './filter-item-view';
import { getFieldOperators } from './filterable-fields';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'runtime-filters': typeof RuntimeFiltersView;
    'runtime-filters-edit': typeof RuntimeFiltersEditView;
    'runtime-filters-item': typeof RuntimeFiltersItemView;
  }
}

/** A condition of a report that its readers may change. */
export interface RuntimeCondition {
  /** The report's name for the field. */
  label: string;
  field: FieldDefinition;
  /** The module that contains the field. */
  module: string;
  operator?: string;
  value?: unknown;
}

/** The user's choice for a condition. */
export type ConditionChange = Pick<RuntimeCondition, 'operator' | 'value'>;

export interface RuntimeFiltersData {
  conditions: RuntimeCondition[];
  /** Operators that replace the default ones. */
  operators?: FilterOperators;
  users?: Record<string, string>;
  /** The server doesn't accept changes ... */
  isReadOnly?: boolean;
  /** ... or can't return the user's changes, so the report's own conditions apply. */
  areChoicesMissing?: boolean;
  /**
   * Receives the operator and value of each condition, in order. Returns whether they apply. If not, the user knows why and
   * can try again.
   */
  onApply(changes: ConditionChange[]): Promise<boolean>;
}

interface RuntimeFiltersOptions extends TarvoViewOptions {
  data: ScreenData & RuntimeFiltersData;
}

/** These operators need several values, which a report can't store. */
const hasSeveralValues = (operator: unknown) =>
  isBetweenOperator(operator) || isDayCountOperator(operator) || String(operator).startsWith('$in_radius');

const needsNoValue = (operator: unknown) => isDateRangeOperator(operator) || isOperatorWithoutValue(operator);

/** The screen with the conditions that a report's readers can change, if it has any. */
export class RuntimeFiltersView extends ContainerView {
  declare options: RuntimeFiltersOptions;
  override _stringType = 'runtime-filters';
  override template = 'runtime-filters';
  override className = 'view__edit view__runtime-filters';

  override getViewDefs({ data }: RuntimeFiltersOptions): ViewDefinition[] {
    const view = app.componentRegistry.getViewClass('runtime-filters-edit');
    return data.conditions.length ? [{ viewId: 'filters', view }] : [];
  }
}

/** Edits the conditions of a report that its readers can change. */
export class RuntimeFiltersEditView extends StaticView {
  declare options: RuntimeFiltersOptions;
  override _stringType = 'runtime-filters-edit';
  override template = 'runtime-filter-edit';
  override className = 'box__edit runtime-filters_edit';
  rows!: BeanCollection;
  #items: RuntimeFiltersItemView[] = [];

  override events(own?: DomEvents): DomEvents {
    // A record only learns of the text when the user leaves the input.
    const onInput = () => this.#enableApply(true);
    return super.events({ 'click .runtime-filters_btn': this.#apply, input: onInput, ...own });
  }

  override initialize(options: RuntimeFiltersOptions): void {
    super.initialize(options);
    this.rows = app.data.createBeanCollection('Filters', options.data.conditions.map(toRow));
    this.listenTo(this.rows, 'change', () => this.#enableApply(true));
    this.on('view:after:render', this.#renderItems);
  }

  get data(): RuntimeFiltersData {
    return this.options.data;
  }

  #renderItems(): void {
    for (const item of this.#items) item.dispose();
    const { conditions, operators, users } = this.data;
    const name = app.componentRegistry.getViewClass('runtime-filters-item') ?? RuntimeFiltersItemView;
    this.#items = this.rows.map((row, index) => {
      const { field, module, label } = conditions[index] ?? {};
      return app.view.createView({
        name,
        model: row,
        module: 'Filters',
        context: this.context,
        filteredModule: module ?? '',
        filterableFields: field ? { [field.name ?? '']: field } : {},
        fieldsOperators: { ...getFieldOperators(module ?? ''), ...operators },
        users,
        title: label ?? '',
      });
    });
    this.$('.filters-items').append(this.#items.map(({ el }) => el));
    for (const item of this.#items) item.render();
  }

  override getViews(): RuntimeFiltersItemView[] {
    return this.#items;
  }

  #enableApply(isEnabled: boolean): void {
    this.$('.runtime-filters_btn').prop('disabled', !isEnabled);
  }

  async #apply(): Promise<void> {
    closeKeyboard();
    const isComplete = this.rows.every((row) => {
      const { operator, value } = readRow(row);
      if (operator === EMPTY_KEY) return false;
      return row.has('fixed_clause') || needsNoValue(operator) || value === null || !isMissing(value);
    });
    if (!isComplete) {
      const messages = app.lang.get('LBL_RUNTIME_FILTERS_INVALID');
      app.alert.show('validation', { level: 'error', messages, autoClose: true, closeable: true });
      this.#enableApply(false);
      return;
    }
    if (!(await areValid(this.#items))) return;
    this.#enableApply(false);
    const isApplied = await this.data.onApply(this.rows.map(readRow));
    if (this.disposed) return;
    if (isApplied) app.controller.goBack();
    else this.#enableApply(true);
  }

  protected override _dispose(): void {
    for (const item of this.#items) item.dispose();
    super._dispose();
  }
}

interface RuntimeFiltersItemOptions extends FilterItemOptions {
  title: string;
}

/** A condition with a fixed field. */
export class RuntimeFiltersItemView extends FilterItemView {
  declare options: RuntimeFiltersItemOptions;
  override _stringType = 'runtime-filters-item';
  override template = 'runtime-filter-item';

  override getFieldNameDefs(): [] {
    return [];
  }

  /** Reports have their own operators. */
  protected override describeOperator(label: string): string {
    return app.lang.getModString(label, 'Reports') ?? super.describeOperator(label);
  }

  override getOperatorsByFieldName(name: string): Record<string, string> {
    return omitBy(super.getOperatorsByFieldName(name), (_label, operator) => hasSeveralValues(operator));
  }
}

function toRow({ field, operator, value }: RuntimeCondition): Attributes {
  return {
    [filterRowFields.name]: field.name,
    [filterRowFields.operator]: operator,
    [filterRowFields.value]: value,
    // A condition without controls is sent back unchanged. Without a type, the company has removed the field.
    ...((hasSeveralValues(operator) || !field.type) && {
      fixed_clause: { [field.name ?? '']: { [operator ?? '']: value } },
    }),
  };
}

function readRow(row: TarvoBean): ConditionChange {
  return {
    operator: String(row.get(filterRowFields.operator) ?? EMPTY_KEY),
    value: row.get(filterRowFields.value),
  };
}

const isMissing = (value: unknown) =>
  value === undefined || value === '' || (Array.isArray(value) && isEmpty(value));
