import { identity } from 'lodash-es';
import { awaitHere } from '../../app/screens/await-here';
import { checkConnection } from '../../app/utils/connection';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { getRecordName } from '../../framework/records/record-names';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ActionView } from '../../ui/record-actions/record-action';
import { canConvertLead, getAvailableModules } from '../actions/convert-records';
import { readWhole } from '../actions/read-whole';
import { RecordCardView } from '../detail/record-card-view';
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

export function tellOfConversion(lead: TarvoBean, converter: Converter): void {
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

/** What happens to the screen that shows the lead. */
interface LeadScreen {
  /** The lead is converted. */
  onConverted(): void;
  /** The lead may be converted. */
  refreshLead(): void;
}

/** Opens the screen for converting a lead. */
export async function convertLead(view: ActionView, lead: TarvoBean): Promise<void> {
  // With its new account, the lead may have left the one through which the user has opened it.
  const relate = false;
  await openConversion(lead, {
    onConverted() {
      lead.set('status', CONVERTED);
      if (view instanceof RecordCardView) lead.fetch({ relate });
    },
    refreshLead: () => lead.fetch({ view: 'detail', backgroundSync: true, relate }),
  });
}

/** Opens the conversion again after the app has closed it, or the form for one of its new records. */
export function continueConversion(id: string, opening: Opening): Promise<void> {
  const { module } = opening;
  return module === 'Leads'
    ? openConversion({ module, id }, { onConverted: reloadBelow, refreshLead: reloadBelow })
    : openStepForm(opening);
}

async function openConversion(
  { module, id = '' }: Pick<TarvoBean, 'module' | 'id'>,
  { onConverted, refreshLead }: LeadScreen,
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
    await tellOfFormerConversion(whole, draft);
    await noteConversion(id);
    onConverted();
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
  const data = { leadModel: whole, conversionModules: getAvailableModules(), onConverted, refreshLead };
  openOnTop({ module: 'Leads', conversion: id }, { view: wizard, applyMaskToList: true, data });
}

/** Whether the lead was deleted, or the user may no longer see it. */
async function isLost(lead: Pick<TarvoBean, 'module' | 'id'>): Promise<boolean> {
  const failure: unknown = await readRecord(lead, ['id']).then(() => undefined, identity);
  return failure instanceof HttpError && failure.isOutOfReach;
}

/** The user may have converted the lead themselves, just before the app was closed. */
async function tellOfFormerConversion(lead: TarvoBean, draft: ConversionDraft): Promise<void> {
  const { data } = draft;
  const plan =
    data && new ConversionPlan(getAvailableModules(), app.data.createBean('Leads', data.lead), data);
  const run = plan && new ConversionRun(plan);
  const converter = (await run?.findConverter(lead.attributes).catch(() => undefined)) ?? 'colleague';
  draft.end({ isLost: converter !== 'user' });
  tellOfConversion(lead, converter);
}

/** Lets lists show what the lead has become. The connection can break before the device has read the lead again. */
export async function noteConversion(id: string): Promise<void> {
  for (const { module } of getAvailableModules()) app.controller.layoutManager.noteChange({ module });
  const records = [{ id, status: CONVERTED }];
  await app.offline?.storage?.copies
    .saveRecords({ module: 'Leads', records, isPartial: true })
    .catch(() => {});
}
