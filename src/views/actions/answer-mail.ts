import { checkConnection } from '../../app/utils/connection';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ActionView } from '../../ui/record-actions/record-action';
import { openForm } from './dynamic-forms';

/** Returns the handler for replying to an e-mail or forwarding it. */
export function answerMail(way: 'reply' | 'replyAll' | 'forward') {
  return async (_view: ActionView, record: TarvoBean): Promise<void> => {
    if (!checkConnection('send_email_warning')) return;
    const isOnShow = app.controller.layoutManager.watchShown();
    // A list has neither the text nor all participants of an e-mail.
    const source = app.data.createBean('Emails', { id: record.id });
    const isRead = await source.fetchAsync({ view: 'record', params: { skipOfflineRead: true } }).then(
      () => true,
      () => false,
    );
    if (!isRead || !isOnShow()) return;
    const { parentModule, parentModelId } = app.controller.getScreenContext();
    const place = { parentModule, parentModelId };
    await openForm('Emails', { create: true, sourceModel: source, [way]: true, ...place });
  };
}
