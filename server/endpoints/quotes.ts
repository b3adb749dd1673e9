/*
 * Turns a quote into an opportunity and prints records as PDF. Both begin with findRecord, which
 * refuses users who may not see the record. The opportunity collects its line items by way of the
 * quote's groups, is saved, and then has its id noted on the quote, which is how a repeated
 * request finds it. The two print endpoints share one function that walks through the fields of
 * the detail view.
 */
import { pick } from 'lodash-es';
import { demand, mayField } from '../crm/access.ts';
import { nameOf, readerOf } from '../crm/field-readers.ts';
import { presenterOf } from '../crm/record-answer.ts';
import { planSave } from '../crm/record-save.ts';
import type { StoredRecord } from '../crm/record-store.ts';
import { writePdf } from '../http/pdf.ts';
import type { Call } from './call.ts';
import { answerFile } from './files.ts';
import { findRecord } from './records.ts';

/** Creates an opportunity from a quote, with its line items. If the quote already has one, it keeps it. */
export function createOpportunity(call: Call) {
  const { crm, user } = call;
  const quote = findRecord({ ...call, names: { ...call.names, module: 'Quotes' } });
  const scope = { crm, user, module: 'Opportunities' };
  let opportunity = crm.records.find('Opportunities', quote.opportunity_id);
  if (!opportunity) {
    // Creating changes the quote, so it takes the right to edit it. Getting an existing
    // opportunity takes only the right to view the quote.
    demand(user, 'edit', 'Quotes', quote);
    const shared = {
      account_id: quote.billing_account_id,
      date_closed: quote.date_quote_expected_closed,
      currency_id: quote.currency_id,
    };
    const groups = crm.relations.related(quote, crm.schema.link('Quotes', 'product_bundles'));
    const itemsOf = crm.schema.link('ProductBundles', 'products');
    const quoted = groups.flatMap((group) => crm.relations.related(group, itemsOf));
    // The order counts: the item's own currency_id comes after the shared values and replaces the
    // quote's, so an item of 108 usd in a gbp quote stays in usd.
    const items = quoted.map((item) => ({
      ...pick(item, ['name', 'quantity', 'discount_price', 'discount_amount', 'discount_select']),
      ...shared,
      currency_id: item.currency_id,
      likely_case: item.total_amount,
      quote_id: quote.id,
    }));
    const fields = {
      name: quote.name,
      amount: quote.new_sub,
      ...shared,
      revenuelineitems: { create: items },
    };
    // The save comes first because it yields the id. If it throws, the quote stays unlinked.
    opportunity = planSave(scope, undefined, fields)();
    quote.opportunity_id = opportunity.id;
    crm.records.touch(quote);
  }
  return { record: presenterOf(scope)(opportunity) };
}

/** Prints a record with one of the layouts. */
export function printByLayout(call: Call) {
  const { crm, request } = call;
  const { module, record, pdf_template_id } = request.query;
  const names = { ...call.names, module: String(module), id: String(record) };
  const layout = crm.records.get('PdfManager', pdf_template_id);
  return printRecord({ ...call, names }, String(layout.name));
}

/** Prints a record without a layout. */
export function printPlain(call: Call) {
  return printRecord(call);
}

function printRecord(call: Call, layout = '') {
  const { crm, user, names } = call;
  const record: StoredRecord = findRecord(call);
  const { views, fields } = { ...crm.schema.module(names.module).definition };
  // An entry is a field name or an object. One without a name yields an empty list, which flatMap
  // drops.
  const shown = (views.detail?.panels ?? []).flatMap((panel) =>
    panel.fields.flatMap((field) => (typeof field === 'string' ? field : (field.name ?? []))),
  );
  const language = user.preferences.language === 'de_DE' ? 'de_DE' : 'en_us';
  const lines = shown.flatMap((name) => {
    const value = readerOf(crm, user, names.module, name)?.(record);
    // Lists, objects, flags and empty texts are left out, while a 0 is printed.
    const isText = ['string', 'number'].includes(typeof value) && value !== '';
    return isText && mayField(user, 'read', names.module, name, record)
      ? `${fields[name]?.label[language]}: ${value}`
      : [];
  });
  const name = nameOf(crm, record);
  const content = writePdf(name, layout ? [layout, ...lines] : lines);
  return answerFile({ name: `${name}.pdf`, type: 'application/pdf', content }, true);
}
