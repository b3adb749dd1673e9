import { canCreateRelated, canLinkRelated } from '../../framework/access/record-abilities';
import { app } from '../../framework/app';
import type { Subpanel } from '../../framework/metadata/metadata-types';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { pick } from '../../ui/pick';
import type { ActionView } from '../../ui/record-actions/record-action';
import { getRouteLink } from './record-screens';

/** Makes a new record for another one, or links one that is there already. */
type LinkAction = 'create' | 'associate';

/** What each of them takes: a parent's module, its link, and the module behind that. */
const CONDITIONS: Record<LinkAction, (parent: string, link: string, module: string) => boolean> = {
  create: (parent, link, module) => canCreateRelated(module, parent, link),
  associate: (parent, link, module) => canLinkRelated(parent, link) && app.acl.hasAccess('list', module),
};

/** Whether a list of related records can get further ones. */
export function canExtendList(action: LinkAction) {
  return (_view: ActionView, { link, module }: Pick<TarvoBean, 'link' | 'module'>): boolean =>
    link !== undefined && CONDITIONS[action](link.bean.module, link.name, module);
}

/** Whether some link of a record can get further records. */
export function canExtendRecord(action: LinkAction) {
  return (_view: ActionView, { module: parent }: TarvoBean): boolean =>
    app.subpanelUtils.getSubpanels(parent).some(isOpenTo(action, parent));
}

function isOpenTo(action: LinkAction, parent: string) {
  return ({ context: { link }, module = '' }: Subpanel) => CONDITIONS[action](parent, link, module);
}

function getOpenLinks({ module: parent }: TarvoBean, action: LinkAction) {
  return app.subpanelUtils
    .getSubpanels(parent)
    .filter(isOpenTo(action, parent))
    .map(({ context, module, label = '' }) => ({
      value: context.link,
      label: app.lang.get(label, parent),
      module,
    }));
}

/** Lets the user choose a link of a record, and goes on with it. */
export function extendRecord(action: LinkAction) {
  return async (view: ActionView, record: TarvoBean): Promise<void> => {
    const title = app.lang.get('LBL_CHOOSE_LINK');
    const [chosen] = (await pick({ title, entries: getOpenLinks(record, action) })) ?? [];
    if (!chosen) return;
    const link = getRouteLink(String(chosen.get('value')), action);
    app.controller.navigate(app.router.buildLinkRoute(record, record.id, link, undefined, action), {
      initiator: view.navigationName,
    });
  };
}
