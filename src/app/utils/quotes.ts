import { mapKeys, sortBy } from 'lodash-es';
import { app } from '../../framework/app';
import type { ViewField } from '../../framework/metadata/metadata-types';
import type { Model } from '../../framework/records/model';

/** A discount is either an amount or a percentage. The user first chooses which one, then enters the number. */
const DISCOUNT_TYPES = ['discount-select', 'discount'];

/** Returns the columns of a quote's line items. */
export function getQuotesQLIFields(): ViewField[] {
  const columns = getConfiguredFields('worksheet_columns')?.filter(({ name }) => name !== 'line_num');
  const fields = columns ?? getPanelFields('Products', 'quote-data-group-list');
  return fields.map((field) => (isDiscountFieldSet(field) ? arrangeDiscount(field) : field));
}

/** Returns the totals below a quote's line items. */
export function getQuotesQLIFooterFields(): ViewField[] {
  const rows = getConfiguredFields('footer_rows');
  if (!rows) return getPanelFields('Quotes', 'quote-data-grand-totals-footer');
  return rows.map(({ name }) => {
    const field = app.metadata.getField({ module: 'Quotes', name: name ?? '' });
    return mapKeys(field, (_value, key) => (key === 'vname' ? 'label' : key));
  });
}

/** Returns the fields of a module that are shown among a quote's line items, not in a form of their own. */
export function getQuoteFields(module: string): ViewField[] {
  if (module === 'Products') return getQuotesQLIFields();
  if (module === 'Quotes') return getQuotesQLIFooterFields();
  if (module === 'ProductBundleNotes') return getPanelFields(module, 'quote-data-group-list');
  if (module !== 'ProductBundles') return [];
  return [{ name: 'name' }, ...getPanelFields(module, 'quote-data-group-footer')];
}

/** Returns whether the field set consists of a discount and its type. */
export function isDiscountFieldSet({ type, fields = [] }: ViewField): boolean {
  return type === 'fieldset' && fields.length === 2 && fields.every((field) => getDiscountPlace(field) >= 0);
}

/** Returns a function that sorts groups and line items in the quote's order. */
export function getQuotesCollectionComparator(): (record: Model) => number {
  return (record) => Number(record.get('position') ?? 0);
}

/** Converts a field for the list of sums above the total. */
export function quotesSummaryFieldMapper(field: ViewField): ViewField {
  return { ...field, isSummary: true };
}

export function ifFewCurrenciesAreAvailable(): boolean {
  return Object.values(app.metadata.getCurrencies()).some(({ status }) => status === 'Active');
}

function arrangeDiscount(field: ViewField): ViewField {
  return { ...field, orientation: 'horizontal', fields: sortBy(field.fields, getDiscountPlace) };
}

function getDiscountPlace(field: string | ViewField): number {
  return typeof field === 'string' ? -1 : DISCOUNT_TYPES.indexOf(field.type ?? '');
}

function getConfiguredFields(name: 'worksheet_columns' | 'footer_rows'): ViewField[] | undefined {
  const fields = app.metadata.getModule('Quotes', 'config')?.[name];
  return Array.isArray(fields) ? fields : undefined;
}

function getPanelFields(module: string, view: string): ViewField[] {
  const fields = app.metadata.getView(module, view)?.panels?.[0]?.fields ?? [];
  return fields.map((field) => (typeof field === 'string' ? { name: field } : { ...field }));
}
