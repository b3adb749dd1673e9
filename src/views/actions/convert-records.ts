import { canCreateModule } from '../../framework/access/record-abilities';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import type { ActionView } from '../../ui/record-actions/record-action';
import type { ConversionModule } from '../lead-conversion/conversion-modules';

// Leads

/** The modules that leads can be converted to. */
function getConversionModules(): ConversionModule[] {
  const { modules } = membersOf(app.metadata.getLayout('Leads', 'convert-main'));
  return Array.isArray(modules) ? modules : [];
}

function isAvailable({ module }: ConversionModule): boolean {
  return canCreateModule(module) && !app.config.modules.readonlyModules.includes(module);
}

export function canConvertLead(_view: ActionView, lead: TarvoBean): boolean {
  const modules = getConversionModules();
  const isPossible =
    modules.some(isAvailable) && modules.every((each) => !each.required || isAvailable(each));
  return app.supportedFeatures.leadConversion && lead.get('status') !== 'Converted' && isPossible;
}

export async function convertLead(view: ActionView, lead: TarvoBean): Promise<void> {
  const area = await app.areas.loadForUser('leadConversion');
  await area?.convertLead(view, lead, getConversionModules().filter(isAvailable));
}

// Line items and quotes

/** The quote gets a line item with the same price, or with the same total. */
export function canBeQuoted(_view: ActionView, item: TarvoBean): boolean {
  const isPriced = ['discount_price', 'likely_case'].some((name) =>
    app.acl.hasAccessToModel('view', item, name),
  );
  const canEnterPrice = app.acl.hasAccess('create', 'Products', { field: 'discount_price' });
  return !item.get('quote_id') && isPriced && canEnterPrice && canCreateModule('Quotes');
}

export async function convertToQuote(_view: ActionView, item: TarvoBean): Promise<void> {
  const area = await app.areas.loadForUser('quotes');
  await area?.convertToQuote(item);
}

export function canBecomeOpportunity(_view: ActionView, quote: TarvoBean): boolean {
  return !quote.get('opportunity_id') && canCreateModule('Opportunities');
}

export async function convertToOpportunity(_view: ActionView, quote: TarvoBean): Promise<void> {
  const area = await app.areas.loadForUser('quotes');
  await area?.convertToOpportunity(quote);
}
