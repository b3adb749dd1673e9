import { identity } from 'lodash-es';
import { awaitHere } from '../../app/screens/await-here';
import { checkConnection } from '../../app/utils/connection';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { getRecordName } from '../../framework/records/record-names';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { canConvertLead, getAvailableModules } from '../actions/convert-records';
import { readWhole } from '../actions/read-whole';
import { openOnTop, reloadBelow } from '../drafts/draft-place';
import type { Opening } from '../drafts/drafts';
import { ConversionDraft } from './conversion-draft';
import { ConversionPlan } from './conversion-plan';
import { CONVERTED, ConversionRun, type Converter, readRecord } from './conversion-run';
import { openStepForm } from './lead-conversion-step-view';

const LEAD_ALERT = 'convertion_warning';

const WARNINGS: Partial<Record<Converter, string>> = {
  'user before the last changes': 'LBL_MOBILE_LEAD_CONVERTED_BEFORE',
  colleague: 'LBL_LEAD_ALREADY_CONVERTED',
};

function tellOfConversion(lead: TarvoBean, converter: Converter): void {
  const warning = WARNINGS[converter];
  if (warning) {
    warn(warning);
    return;
  }
  const messages = app.lang.get('LBL_LEAD_CONVERSION_SUCCESS', undefined, { name: getRecordName(lead) });
  app.alert.show('conversion_success', { level: 'success', messages, autoClose: true });
}

function warn(label: string): void {
  app.alert.show(LEAD_ALERT, { level: 'warning', messages: app.lang.get(label), autoClose: true });
}

/** Opens the screen for converting a lead. */
export async function convertLead(lead: TarvoBean): Promise<void> {
  await openConversion(lead, ({ attributes: { status } }) => {
    lead.set({ status });
    // With its new account, the lead may have left the one through which the user has opened it.
    lead.fetch({ view: 'detail', backgroundSync: true, relate: false });
  });
}

/** Opens the conversion again after the app has closed it, or the form for one of its new records. */
export function continueConversion(id: string, opening: Opening): Promise<void> {
  const { module } = opening;
  return module === 'Leads'
    ? openConversion({ module, id }, () => setTimeout(reloadBelow))
    : openStepForm(opening);
}

async function openConversion(
  { module, id = '' }: Pick<TarvoBean, 'module' | 'id'>,
  showLead: (lead: TarvoBean) => void,
): Promise<void> {
  if (!checkConnection(LEAD_ALERT)) return;
  // Unsaved forms come with these.
  if (!(await app.areas.loadForUser('forms'))) return;
  const whole = await awaitHere(readWhole({ module, id }));
  const draft = new ConversionDraft(id);
  if (!whole) {
    if (draft.data && (await isLost({ module, id }))) draft.end({ isLost: true });
    return;
  }
  if (whole.get('status') === CONVERTED) {
    await endConversion(whole, await findFormerConverter(whole, draft));
    showLead(whole);
    return;
  }
  // The wizard may be returning after a sync, which has brought other rights.
  if (!canConvertLead({}, whole)) {
    draft.end({ isLost: true });
    warn('ERR_NO_VIEW_ACCESS_ACTION');
    return;
  }
  const wizard = await app.areas.loadViewForUser('lead-conversion');
  if (!wizard) return;
  const data = { leadModel: whole, conversionModules: getAvailableModules(), showLead };
  openOnTop({ module: 'Leads', conversion: id }, { view: wizard, applyMaskToList: true, data });
}

/** Whether the lead was deleted, or the user may no longer see it. */
async function isLost(lead: Pick<TarvoBean, 'module' | 'id'>): Promise<boolean> {
  const failure: unknown = await readRecord(lead, ['id']).then(() => undefined, identity);
  return failure instanceof HttpError && failure.isOutOfReach;
}

/** The user may have converted the lead themselves, just before the app was closed. */
async function findFormerConverter(lead: TarvoBean, { data }: ConversionDraft): Promise<Converter> {
  const plan =
    data && new ConversionPlan(getAvailableModules(), app.data.createBean('Leads', data.lead), data);
  const run = plan && new ConversionRun(plan);
  return (await run?.findConverter(lead.attributes).catch(() => undefined)) ?? 'colleague';
}

/** Tells the user who has converted the lead. If it wasn't them, they can copy what they have written for it. */
export async function endConversion(lead: TarvoBean, converter: Converter): Promise<void> {
  const id = String(lead.id);
  new ConversionDraft(id).end({ isLost: converter !== 'user' });
  tellOfConversion(lead, converter);
  lead.set('status', CONVERTED);
  // Lists show what the lead has become. The connection can break before the device has read the lead again.
  for (const { module } of getAvailableModules()) app.controller.layoutManager.noteChange({ module });
  const records = [{ id, status: CONVERTED }];
  await app.offline?.storage?.copies
    .saveRecords({ module: 'Leads', records, isPartial: true })
    .catch(() => {});
}
