import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { buildWebPageUrl } from '../../framework/utils/urls';

/** Offers to continue in the web client, which supports more actions. */
export async function offerWebClient({ module, id }: TarvoBean): Promise<void> {
  if (!(await app.dialogs.showConfirm(app.lang.get('LBL_ACTIONBUTTON_NOT_SUPPORTED_ACTION')))) return;
  await app.deviceServices.openUrl(buildWebPageUrl(`${module}/${id}`));
}
