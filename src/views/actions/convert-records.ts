import { canCreateModule } from '../../framework/access/record-abilities';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import type { ActionView } from '../../ui/record-actions/record-action';
import type { ConversionModule } from '../lead-conversion/conversion-modules';
import { canCopyAmounts, canCopyValue } from './copy-amounts';

// Leads

/** The modules that leads can be converted to. */
function getConversionModules(): ConversionModule[] {
  const { modules } = membersOf(app.metadata.getLayout('Leads', 'convert-main'));
  return Array.isArray(modules) ? modules : [];
}

function isAvailable({ module }: ConversionModule): boolean {
  return canCreateModule(module) && !app.config.modules.readonlyModules.includes(module);
}

/** The modules of which this user can create records. */
export function getAvailableModules(): ConversionModule[] {
  return getConversionModules().filter(isAvailable);
}

export function canConvertLead(_view: ActionView, lead: TarvoBean): boolean {
  const modules = getConversionModules();
  const isPossible =
    modules.some(isAvailable) && modules.every((each) => !each.required || isAvailable(each));
  // The conversion changes the lead, too.
  const isOpen = lead.get('status') !== 'Converted' && app.acl.hasAccessToModel('edit', lead);
  return app.supportedFeatures.leadConversion && isOpen && isPossible;
}

export async function convertLead(_view: ActionView, lead: TarvoBean): Promise<void> {
  const area = await app.areas.loadForUser('leadConversion');
  await area?.convertLead(lead);
}

// Line items and quotes

export function canBeQuoted(_view: ActionView, item: TarvoBean): boolean {
  const canCreate = canCreateModule('Quotes') && app.acl.hasAccess('create', 'Products');
  return !item.get('quote_id') && canCreate && canMoveToQuote(item);
}

/** The item is linked to its quote, which changes the item. */
export function canMoveToQuote(item: TarvoBean): boolean {
  return app.acl.hasAccessToModel('edit', item) && canQuoteAmounts(item);
}

/** A quote gets the item's price and discount. For an item without a price, or a hidden one, it gets the total. */
function canQuoteAmounts(item: TarvoBean): boolean {
  const { discount_price } = item.attributes;
  const hasPrice = discount_price !== null && discount_price !== '';
  if (hasPrice && app.acl.hasAccessToModel('view', item, 'discount_price')) {
    return canCopyAmounts(item, 'Products');
  }
  const product = app.data.createBean('Products');
  return (
    canCopyValue(item, 'likely_case', product, 'discount_price') &&
    ['quantity', 'currency_id'].every((name) => canCopyValue(item, name, product))
  );
}

export async function convertToQuote(_view: ActionView, item: TarvoBean): Promise<void> {
  const area = await app.areas.loadForUser('quotes');
  await area?.convertToQuote(item);
}

export function canBecomeOpportunity(_view: ActionView, quote: TarvoBean): boolean {
  const isOpen = !quote.get('opportunity_id') && app.acl.hasAccessToModel('edit', quote);
  return isOpen && canCreateModule('Opportunities');
}

export async function convertToOpportunity(_view: ActionView, quote: TarvoBean): Promise<void> {
  const area = await app.areas.loadForUser('quotes');
  await area?.convertToOpportunity(quote);
}
