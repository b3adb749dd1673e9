import { omit, union } from 'lodash-es';
import { awaitHere } from '../../app/screens/await-here';
import { getHeaderConfig } from '../../app/screens/header-configs';
import { app } from '../../framework/app';
import { getCopiedFields } from '../../framework/records/copy-rules';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ActionView } from '../../ui/record-actions/record-action';
import { canCopyAmounts } from './copy-amounts';
import { openForm } from './dynamic-forms';
import { checkWhole } from './read-whole';

/** Opens a form with a copy of the record's current version: the server's, or the user's own if it has yet to be sent. */
export async function duplicateRecord(_view: ActionView, record: TarvoBean): Promise<void> {
  const { module } = record;
  // Load into a separate record: a reload of the screen's own record would cancel this request.
  const collections = Object.keys(record.getCollectionFields(record.attributes));
  const source = app.data.createBean(module, omit(record.attributes, collections, '_known_lists'));
  source.link = record.link;
  const reading = source.setOption({ ...record.getOption() }).fetchAsync({
    view: 'edit',
    fields: union(record.getOption()?.fields, getCopiedFields(module)),
    isServerFirst: true,
  });
  if (!(await awaitHere(reading)) || !checkWhole(source)) return;
  if (!canCopyAmounts(source)) {
    // The user has opened the menu before the record was loaded.
    const messages = app.lang.get('ERR_NO_VIEW_ACCESS_ACTION');
    app.alert.show('copy_refused', { level: 'warning', messages, autoClose: true });
    return;
  }
  const { link, parentModule } = app.controller.getScreenContext();
  const headerConfig = getHeaderConfig({ baseType: 'edit', create: true, link, parentModule, module });
  await openForm(module, { duplicate: true, sourceModel: source }, { headerConfig });
}
