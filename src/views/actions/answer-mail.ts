import { xor } from 'lodash-es';
import { checkConnection } from '../../app/utils/connection';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ActionView } from '../../ui/record-actions/record-action';
import { openForm } from './dynamic-forms';

export function isSentMail({ module, attributes }: TarvoBean): boolean {
  return module === 'Emails' && attributes.state === 'Archived';
}

/** A draft has nobody yet who could be answered. */
export function canBeAnswered(_view: ActionView, record: TarvoBean): boolean {
  return isSentMail(record) && app.acl.hasAccess('create', 'Emails');
}

/** Gives the handler that writes a mail from another one. */
export function answerMail(way: 'reply' | 'replyAll' | 'forward') {
  return async (_view: ActionView, record: TarvoBean): Promise<void> => {
    if (!checkConnection('send_email_warning')) return;
    const { layoutManager } = app.controller;
    const shown = layoutManager.getLayouts();
    // A list knows neither the text nor all of the people.
    const source = app.data.createBean('Emails', { id: record.id });
    const isRead = await source.fetchAsync({ view: 'record', params: { skipOfflineRead: true } }).then(
      () => true,
      () => false,
    );
    // The user may have gone on meanwhile, or tapped twice.
    if (!isRead || xor(shown, layoutManager.getLayouts()).length) return;
    const { parentModule, parentModelId } = app.controller.getScreenContext();
    const place = { parentModule, parentModelId };
    await openForm('Emails', { create: true, sourceModel: source, [way]: true, ...place });
  };
}
