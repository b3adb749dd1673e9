import { checkConnection, isOnline } from '../../app/utils/connection';
import { canCreateModule } from '../../framework/access/record-abilities';
import { HttpError } from '../../framework/api/http-error';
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
async function readWhole({ module, id }: TarvoBean): Promise<TarvoBean | undefined> {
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

/** Opens a new quote that contains a revenue line item. */
export async function convertToQuote(_view: ActionView, item: TarvoBean): Promise<void> {
  const isOnShow = app.controller.layoutManager.watchShown();
  const whole = await readWhole(item);
  if (!whole || !isOnShow()) return;
  const { category_id, product_template_id, quote_id } = whole.attributes;
  const refusal =
    category_id && !product_template_id
      ? 'LBL_CONVERT_INVALID_RLI_PRODUCT'
      : quote_id
        ? 'LBL_CONVERT_INVALID_RLI_ALREADYQUOTED'
        : '';
  if (refusal) {
    const messages = app.lang.get(refusal, item.module);
    app.alert.show('invalid_rli_error', { level: 'error', messages, autoClose: true });
    return;
  }
  app.controller.navigate('#Quotes/create', { data: { convertOptions: { parentModel: whole } } });
}

export function canBecomeOpportunity(_view: ActionView, quote: TarvoBean): boolean {
  return !quote.get('opportunity_id') && canCreateModule('Opportunities');
}

/**
 * Asks the server to create an opportunity from a quote. A quote that has an opportunity keeps it, so repeating the
 * request after a lost response is safe.
 */
export async function convertToOpportunity(_view: ActionView, quote: TarvoBean): Promise<void> {
  const action = app.lang.get('LBL_CONVERT');
  if (!(await app.dialogs.showConfirm(app.lang.get('LBL_QUOTES_GENERATE_OPPORTUNITY'), { action }))) return;
  const { module, id } = quote;
  const isOnShow = app.controller.layoutManager.watchShown();
  const answer = await app.data
    .syncAsync({
      loader: { method: 'create', url: app.api.buildURL(module, 'opportunity', { id }) },
      alerts: { loading: app.lang.get('LBL_QUOTE_TO_OPPORTUNITY_STATUS', module), error: describeFailure },
    })
    .catch((error) => {
      if (!(error instanceof HttpError)) throw error;
    });
  const { id: opportunity_id, name: opportunity_name } = membersOf(membersOf(answer).record);
  if (!opportunity_id) return;
  quote.set({ opportunity_id, opportunity_name });
  if (isOnShow()) app.controller.navigate(`Opportunities/${opportunity_id}`);
}

function describeFailure(error: unknown): string {
  if (!isOnline()) return app.lang.get('LBL_OPERATION_NOT_AVAILABLE_OFFLINE');
  const { status, message } = error instanceof HttpError ? error : {};
  if (status === 0) return app.lang.get('ERR_MOBILE_CONNECTION_FAILED');
  return message || app.lang.get('LBL_ERROR');
}
