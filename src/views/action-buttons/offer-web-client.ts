import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { buildWebPageUrl } from '../../framework/utils/urls';

/** Offers to go on in the server's own pages, which can do more. */
export async function offerWebClient({ module, id }: TarvoBean): Promise<void> {
  if (!(await app.dialogs.showConfirm(app.lang.get('LBL_ACTIONBUTTON_NOT_SUPPORTED_ACTION')))) return;
  await app.deviceServices.openUrl(buildWebPageUrl(`${module}/${id}`));
}
