import { app } from '../../framework/app';
import type { BeanCollection } from '../../framework/records/bean-collection';
import { getMailChoices, sendEmailAction } from '../actions/email-participants';
import type { InnerListView } from '../list/inner-list-view';

/** Opens an email to all selected records whose address accepts mail. */
export async function mailSelected(_list: InnerListView, selected: BeanCollection): Promise<void> {
  const recipients = selected.map(({ attributes, module }) => ({ ...attributes, _module: module }));
  const to_collection = recipients.filter((values) => getMailChoices(values).length);
  if (to_collection.length) {
    sendEmailAction(undefined, { recipients: { to_collection }, use_primary: true });
    return;
  }
  const messages = app.lang.get('LBL_ACTIONS_MASS_EMAIL_EMPTY');
  app.alert.show('mass_email', { level: 'warning', messages, autoClose: true });
}
