import { checkConnection, isOnline } from '../../app/utils/connection';
import { canCreateModule } from '../../framework/access/record-abilities';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import type { ActionView } from '../../ui/record-actions/record-action';
import { RecordCardView } from '../detail/record-card-view';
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

const LEAD_ALERT = 'convertion_warning';

export function warnOfConvertedLead(): void {
  const messages = app.lang.get('LBL_LEAD_ALREADY_CONVERTED');
  app.alert.show(LEAD_ALERT, { level: 'warning', messages, autoClose: true });
}

/** Opens the screen for converting a lead. */
export async function convertLead(view: ActionView, lead: TarvoBean): Promise<void> {
  if (!checkConnection(LEAD_ALERT)) return;
  const isOnShow = app.controller.layoutManager.watchShown();
  const whole = await readWhole(lead);
  if (!whole) return;
  const onConverted = () => {
    lead.set('status', 'Converted');
    if (view instanceof RecordCardView) lead.fetch();
  };
  if (whole.get('status') === 'Converted') {
    warnOfConvertedLead();
    onConverted();
    return;
  }
  const wizard = await app.areas.loadViewForUser('lead-conversion');
  if (!wizard || !isOnShow()) return;
  app.controller.loadScreen({
    view: wizard,
    isDynamic: true,
    applyMaskToList: true,
    data: { leadModel: whole, conversionModules: getConversionModules().filter(isAvailable), onConverted },
  });
}

/**
 * Loads the complete record for a conversion. A list or card only has some of its values, and another user may already
 * have converted it.
 */
export async function readWhole({ module, id }: TarvoBean): Promise<TarvoBean | undefined> {
  const whole = app.data.createBean(module, { id });
  try {
    await whole.fetchAsync({ params: isOnline() ? { skipOfflineRead: true } : undefined });
    return whole;
  } catch {
    // The error has already been reported to the user.
    return undefined;
  }
}

// Line items and quotes

export function canBeQuoted(_view: ActionView, item: TarvoBean): boolean {
  return !item.get('quote_id') && canCreateModule('Quotes');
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
