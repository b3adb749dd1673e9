import { canCreateRelated, canLinkRelated } from '../../framework/access/record-abilities';
import { app } from '../../framework/app';
import type { Subpanel } from '../../framework/metadata/metadata-types';
import { getRelationship } from '../../framework/records/relations/module-links';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { pick } from '../../ui/pick';
import type { ActionView } from '../../ui/record-actions/record-action';
import { getLinkForAction } from './record-screens';

/** Creates a new related record, or links an existing one. */
type LinkAction = 'create' | 'associate';

/** Whether each action is possible, given the parent's module, the link and the module of the related records. */
const CONDITIONS: Record<LinkAction, (parent: string, link: string, module: string) => boolean> = {
  create: (parent, link, module) => canCreateRelated(module, parent, link),
  associate: (parent, link, module) =>
    canLinkRelated(parent, link) && app.acl.hasAccess('list', module) && canChangeLink(parent, link, module),
};

/** Without a table of its own, the link is a field of the related records. */
function canChangeLink(parent: string, link: string, module: string): boolean {
  return Boolean(getRelationship(parent, link)?.join_table) || app.acl.hasAccess('edit', module);
}

/** True if the user can add records to a list of related records. */
export function canExtendList(action: LinkAction) {
  return (_view: ActionView, { link, module }: Pick<TarvoBean, 'link' | 'module'>): boolean =>
    link !== undefined && CONDITIONS[action](link.bean.module, link.name, module);
}

/** True if the user can add related records through at least one link. */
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

/** Lets the user choose a link of a record, then runs the action for it. */
export function extendRecord(action: LinkAction) {
  return async (view: ActionView, record: TarvoBean): Promise<void> => {
    const title = app.lang.get('LBL_CHOOSE_LINK');
    const [chosen] = (await pick({ title, entries: getOpenLinks(record, action) })) ?? [];
    if (!chosen) return;
    const link = getLinkForAction(String(chosen.get('value')), action);
    app.controller.navigate(app.router.buildLinkRoute(record, record.id, link, undefined, action), {
      initiator: view.navigationName,
    });
  };
}
