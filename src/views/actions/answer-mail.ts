import { awaitHere } from '../../app/screens/await-here';
import { checkConnection } from '../../app/utils/connection';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ActionView } from '../../ui/record-actions/record-action';
import { openForm } from './dynamic-forms';

/** Returns the handler for replying to an e-mail or forwarding it. */
export function answerMail(way: 'reply' | 'replyAll' | 'forward') {
  return async (_view: ActionView, record: TarvoBean): Promise<void> => {
    if (!checkConnection('send_email_warning')) return;
    // A list has neither the text nor all participants of an e-mail.
    const source = app.data.createBean('Emails', { id: record.id });
    const reading = source.fetchAsync({ view: 'record', params: { skipOfflineRead: true } });
    if (!(await awaitHere(reading))) return;
    const { parentModule, parentModelId } = app.controller.getScreenContext();
    const place = { parentModule, parentModelId };
    await openForm('Emails', { create: true, sourceModel: source, [way]: true, ...place });
  };
}
