import { buildRoute } from '../../app/utils/routes';
import { app } from '../../framework/app';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ActionView } from '../../ui/record-actions/record-action';

/** Gives the handler that goes on from a record, or from a whole list, to one of its further screens. */
export function goTo(action: 'create' | 'edit' | 'associate') {
  return (_view: ActionView, subject: TarvoBean | BeanCollection): void => {
    const link = subject.link && getRouteLink(subject.link.name, action);
    app.controller.navigate(buildRoute(subject, { hash: { link, appendRoot: true, action } }));
  };
}

/** A new e-mail is one like all others, also when it is made for a record's archive. */
export function getRouteLink(link: string, action: string): string {
  return action === 'create' && link === 'archived_emails' ? 'emails' : link;
}

/** Opens the form of a list's record the way the list opens its records. */
export function editListRecord(list: ActionView, model: TarvoBean): void {
  const hash = { link: model.link?.name, appendRoot: true, action: 'edit' };
  app.controller.navigate({
    url: list._buildRecordRoute?.({ model, hash }) ?? buildRoute(model, { hash }),
    initiator: list.navigationName,
  });
}
