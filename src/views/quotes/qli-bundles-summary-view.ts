import { sortBy } from 'lodash-es';
import {
  getQuotesCollectionComparator,
  getQuotesQLIFields,
  getQuotesQLIFooterFields,
  isDiscountFieldSet,
  quotesSummaryFieldMapper,
} from '../../app/utils/quotes';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { toViewField } from '../../framework/components/panel-fields';
import type { ViewField } from '../../framework/metadata/metadata-types';
import { isKnown } from '../../framework/records/known-values';
import type { MixedBeanCollection } from '../../framework/records/mixed-bean-collection';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { ComingValues, LACK_CHANGE, type Lack } from '../../ui/coming-values';
import { StaticView } from '../../ui/static-view';
import type { TarvoViewOptions } from '../../ui/tarvo-view';
import { getFirstPanelFields } from '../../ui/view-field-lists';
import { type Cell, CellWriter } from '../list/item-data/cell-writer';
import { formatPercentage } from './fields/quotes-deal-total-field';
import { isProduct } from './quote-line-items';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'qli-bundles-summary': typeof QliBundlesSummaryView;
  }
}

declare module '../../ui/component-actions' {
  interface ComponentActions {
    'quote:item:action': { modelId: string; action: 'edit' | 'delete' };
  }
}

/** A value with its label. */
interface ShownValue extends Cell {
  label: string;
}

interface ShownItem {
  id?: string;
  name: unknown;
  /** Comments have no number. */
  lineNumber?: number;
  total?: ShownValue;
  values: ShownValue[];
}

interface ShownGroup {
  title: unknown;
  items: ShownItem[];
  /** The device lacks the items. */
  isMissing: boolean;
  totals: ShownValue[];
}

const TITLES = ['product_template_name', 'name'];
const TOTAL = 'total_amount';

/** Shows the line items of a quote in their groups, read-only. */
export class QliBundlesSummaryView extends StaticView {
  override _stringType = 'qli-bundles-summary';
  override template = 'qli_bundles_summary';
  override className = 'view__bundles-summary scroll';
  groups: ShownGroup[] = [];
  totals: ShownValue[] = [];
  grandTotal?: ShownValue;
  readonly #cells = new CellWriter(this);
  #columns: ViewField[] = [];
  #groupColumns: ViewField[] = [];
  #footer: ViewField[] = [];
  #isOutdated = false;

  override events(own?: DomEvents): DomEvents {
    return super.events({ 'click .qli-item__menu': this.#openMenu, ...own });
  }

  override initialize(options: TarvoViewOptions): void {
    this.#columns = getQuotesQLIFields().map(showDiscount).map(nameType);
    this.#footer = getQuotesQLIFooterFields().map(quotesSummaryFieldMapper);
    const groupFooter = app.metadata.getView('ProductBundles', 'quote-data-group-footer');
    this.#groupColumns = getFirstPanelFields(groupFooter);
    super.initialize(options);
    // Only values that the user may read are shown.
    this.action = 'detail';
  }

  /** The line items are loaded with the quote. They can also change on another screen. */
  override bindDataChange(): void {
    if (this.model) this.listenTo(this.model, `sync change ${LACK_CHANGE}`, () => this.#renderSoon());
  }

  #renderSoon(): void {
    if (!this._rendered || this.#isOutdated) return;
    this.#isOutdated = true;
    queueMicrotask(() => {
      this.#isOutdated = false;
      if (!this.disposed) this.render();
    });
  }

  /** An empty list only means "no line items" after the quote has loaded. */
  get isLoaded(): boolean {
    const { model, groups } = this;
    return groups.length > 0 || Boolean(model?.dataFetched && this.#getLack('bundles') !== 'coming');
  }

  /** The device has the quote only in part, and the rest couldn't be loaded. */
  get isMissing(): boolean {
    return this.#getLack('bundles') === 'missing';
  }

  #getLack(list: string, part = this.model): Lack {
    return this.model ? ComingValues.of(this.model).getListLack(list, part) : 'empty';
  }

  get canEdit(): boolean {
    return Boolean(this.model?.hasEditAccess());
  }

  override onBeforeRender(): void {
    super.onBeforeRender();
    const { model } = this;
    if (!model) return;
    this.groups = sortRecords(model.getRecords('bundles')).flatMap(
      (group) => this.#describeGroup(group) ?? [],
    );
    const totals = this.#write(model, this.#footer);
    this.grandTotal = totals.find(({ name }) => name === 'total');
    this.totals = totals.filter((total) => total !== this.grandTotal);
  }

  #describeGroup(group: TarvoBean): ShownGroup | undefined {
    const records = group.getRecords('product_bundle_items');
    if (!records) return undefined;
    let lineNumber = 0;
    const items = sortRecords(records).map((item) => {
      const { id } = item;
      if (!isProduct(item)) return { id, name: item.get('description') || item.get('name'), values: [] };
      lineNumber += 1;
      return { id, lineNumber, ...this.#describeProduct(item) };
    });
    const isTitled = !group.get('default_group');
    const isTotalShown = isTitled && (items.length > 0 || !app.acl.hasAccess('list', 'Products'));
    return {
      title: isTitled ? group.get('name') : '',
      items,
      isMissing: this.#getLack('product_bundle_items', group) === 'missing',
      totals: isTotalShown ? this.#write(group, this.#groupColumns) : [],
    };
  }

  #describeProduct(item: TarvoBean): Omit<ShownItem, 'id' | 'lineNumber'> {
    const values = this.#write(item, this.#columns);
    return {
      name: item.get('product_template_name') || item.get('name'),
      total: values.find(({ name }) => name === TOTAL),
      values: values.filter(({ name }) => ![TOTAL, ...TITLES].includes(name)),
    };
  }

  #write(record: TarvoBean, fields: ViewField[]): ShownValue[] {
    return fields.flatMap((field) => {
      const cell = this.#cells.write(field, record) ?? this.#writeMissing(field, record);
      if (!cell) return [];
      const label = field.label ?? record.getFieldDefinition(cell.name)?.vname ?? '';
      const percentage = formatPercentage(record, cell.name);
      const text = app.lang.get(label || '', record.module);
      return [{ ...cell, label: percentage ? `${text} (${percentage})` : text }];
    });
  }

  /** The device may lack totals that it has never had. They aren't empty. */
  #writeMissing({ name = '', type = '' }: ViewField, record: TarvoBean): Cell | undefined {
    const isLacking = record.getFieldDefinition(name)?.enforced && !isKnown(record, name);
    const isMissing = isLacking && this.model && ComingValues.of(this.model).lack === 'missing';
    const isShown = isMissing && app.acl.hasAccessToModel(this.action, record, name);
    if (!isShown || this.getFieldState(record, name).isHidden) return undefined;
    return { name, type, text: app.lang.get('LBL_RECORD_NOT_STORED') };
  }

  readonly #openMenu = ({ currentTarget }: JQuery.ClickEvent): void => {
    const { modelId } = currentTarget.closest('[data-model-id]').dataset;
    const labels = ['LBL_EDIT_BUTTON', 'LBL_DELETE_BUTTON'].map((label) => app.lang.get(label));
    app.dialogs.showActionSheet(labels, {
      title: app.lang.get('LBL_SELECT_ACTION'),
      destructiveIndex: 1,
      onSelectCb: (index) => {
        const action = index === 0 ? 'edit' : 'delete';
        this.propagateComponentAction({ name: 'quote:item:action', options: { modelId, action } });
      },
    });
  };
}

/** Shows the type of a discount in the amount. */
function showDiscount(field: ViewField): ViewField {
  if (!isDiscountFieldSet(field)) return field;
  const amount = field.fields?.map(toViewField).find(({ name }) => name === 'discount_amount');
  return { label: field.label, ...amount };
}

/** The columns are defined in a view of another module, so the types of their values are missing. */
function nameType(column: ViewField): ViewField {
  const { type = '' } = app.metadata.getField({ module: 'Products', name: column.name ?? '' }) ?? {};
  return { type: app.metadata.fieldTypeMap[type] ?? type, ...column };
}

function sortRecords(records?: MixedBeanCollection): TarvoBean[] {
  return sortBy(records?.models, getQuotesCollectionComparator());
}
