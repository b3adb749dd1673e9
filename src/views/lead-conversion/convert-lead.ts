import { checkConnection } from '../../app/utils/connection';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ActionView } from '../../ui/record-actions/record-action';
import { canConvertLead, getAvailableModules } from '../actions/convert-records';
import { readWhole } from '../actions/read-whole';
import { RecordCardView } from '../detail/record-card-view';

const LEAD_ALERT = 'convertion_warning';

export function warnOfConvertedLead(label = 'LBL_LEAD_ALREADY_CONVERTED'): void {
  const messages = app.lang.get(label);
  app.alert.show(LEAD_ALERT, { level: 'warning', messages, autoClose: true });
}

/** Opens the screen for converting a lead. */
export async function convertLead(view: ActionView, lead: TarvoBean): Promise<void> {
  const onConverted = () => {
    lead.set('status', 'Converted');
    if (view instanceof RecordCardView) lead.fetch();
  };
  await openConversion(lead, onConverted, () => lead.fetch({ view: 'detail', backgroundSync: true }));
}

async function openConversion(
  { module, id }: Pick<TarvoBean, 'module' | 'id'>,
  onConverted: () => void,
  refreshLead: () => void,
): Promise<void> {
  if (!checkConnection(LEAD_ALERT)) return;
  const isOnShow = app.controller.layoutManager.watchShown();
  const whole = await readWhole({ module, id });
  if (!whole) return;
  if (whole.get('status') === 'Converted') {
    warnOfConvertedLead();
    onConverted();
    return;
  }
  // The wizard may be returning after a sync, which has brought other rights.
  if (!canConvertLead({}, whole)) {
    const messages = app.lang.get('ERR_NO_VIEW_ACCESS_ACTION');
    app.alert.show(LEAD_ALERT, { level: 'warning', messages, autoClose: true });
    return;
  }
  const wizard = await app.areas.loadViewForUser('lead-conversion');
  if (!wizard || !isOnShow()) return;
  const reload = () => app.controller.layoutManager.getRecordLayout()?.loadData({ forceFetch: true });
  app.controller.loadScreen({
    view: wizard,
    isDynamic: true,
    applyMaskToList: true,
    data: { leadModel: whole, conversionModules: getAvailableModules(), onConverted, refreshLead },
    openAgain: () => openConversion({ module, id }, reload, reload),
  });
}
