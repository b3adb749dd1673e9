import { checkConnection } from '../../app/utils/connection';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ActionView } from '../../ui/record-actions/record-action';
import { readWhole } from '../actions/read-whole';
import { RecordCardView } from '../detail/record-card-view';
import type { ConversionModule } from './conversion-modules';

const LEAD_ALERT = 'convertion_warning';

export function warnOfConvertedLead(): void {
  const messages = app.lang.get('LBL_LEAD_ALREADY_CONVERTED');
  app.alert.show(LEAD_ALERT, { level: 'warning', messages, autoClose: true });
}

/** Opens the screen for converting a lead to records of these modules. */
export async function convertLead(
  view: ActionView,
  lead: TarvoBean,
  conversionModules: ConversionModule[],
): Promise<void> {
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
    data: { leadModel: whole, conversionModules, onConverted },
  });
}
