import { buildRoute } from '../../app/utils/routes';
import { app } from '../../framework/app';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ActionView } from '../../ui/record-actions/record-action';

/** Returns the handler that opens another screen of a record or list. */
export function goTo(action: 'create' | 'edit' | 'associate') {
  return (_view: ActionView, subject: TarvoBean | BeanCollection): void => {
    const link = subject.link && getLinkForAction(subject.link.name, action);
    app.controller.navigate(buildRoute(subject, { hash: { link, appendRoot: true, action } }));
  };
}

/** A new e-mail uses the regular e-mail link, even when it is created from the archived e-mails of a record. */
export function getLinkForAction(link: string, action: string): string {
  return action === 'create' && link === 'archived_emails' ? 'emails' : link;
}

/** Opens the edit form of a record in a list, with the same link that the list uses to open the record. */
export function editListRecord(list: ActionView, model: TarvoBean): void {
  const hash = { link: model.link?.name, appendRoot: true, action: 'edit' };
  app.controller.navigate({
    url: list._buildRecordRoute?.({ model, hash }) ?? buildRoute(model, { hash }),
    initiator: list.navigationName,
  });
}
