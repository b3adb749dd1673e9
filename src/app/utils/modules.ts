import type { GuardedRecord } from '../../framework/access/acl';
import { app } from '../../framework/app';

const CLOSED_STATUS: Record<string, string> = { Calls: 'Held', Meetings: 'Held', Tasks: 'Completed' };

/** Further lists of single modules, besides the plain one that all have. */
const MORE_LIST_VIEWS: Record<string, string[]> = {
  DocuSignEnvelopes: ['docusign-envelopes-list', 'docusign-drafts-list'],
};

/** Whether the module can be shown to this user. */
export function isAccessibleModule(module: string, access = 'list'): boolean {
  if (app.config.modules.unsupportedModules.includes(module)) return false;
  return app.metadata.getModuleNames({ filter: 'visible', access }).includes(module);
}

export function isModuleVisible(module: string): boolean {
  return Boolean(app.metadata.get().modules_info?.[module]?.visible);
}

/** Whether every server has the module; the others are the customer's own. */
export function isStandardModule(module: string): boolean {
  return app.config.modules.knownModules.includes(module);
}

export function supportsFavorite(record: GuardedRecord): boolean {
  return canView(record, 'my_favorite') && getModule(record)?.favoritesEnabled !== false;
}

export function supportsFollowing(record: GuardedRecord): boolean {
  const isFollowable = app.config.modules.followableModules.includes(record.module ?? '');
  return isFollowable && canView(record, 'following') && getModule(record)?.followingEnabled !== false;
}

/** Whether records of the module belong to somebody. */
export function supportsMyItems(module: string): boolean {
  return Boolean(app.metadata.getModule(module, 'fields')?.assigned_user_id);
}

/** The status that closes an activity; nothing for other modules. */
export function getClosedStatusValue(module: string): string | undefined {
  return CLOSED_STATUS[module];
}

/** Names of the views that show the module's records as a list. */
export function getModuleListViews(module: string): string[] {
  return ['list', ...(MORE_LIST_VIEWS[module] ?? [])];
}

/** Classes that give a module's icon its colour. */
export function getModuleColorClass(module: string): string {
  const label = `label-${module}`;
  if (!app.config.ui.useMetadataIcons) return label;
  const color = app.metadata.getModule(module)?.color;
  return color ? `${label} label-module-color-${color}` : `${label} gray80`;
}

function canView(record: GuardedRecord, field: string): boolean {
  return app.acl.hasAccessToModel('view', record, field);
}

function getModule(record: GuardedRecord) {
  return app.metadata.getModule(record.module ?? '');
}
