import type { GuardedRecord } from '../../framework/access/acl';
import { app } from '../../framework/app';

const CLOSED_STATUS: Record<string, string> = { Calls: 'Held', Meetings: 'Held', Tasks: 'Completed' };

/** Additional list views of some modules, besides the standard one. */
const MORE_LIST_VIEWS: Record<string, string[]> = {
  DocuSignEnvelopes: ['docusign-envelopes-list', 'docusign-drafts-list'],
};

/** Returns whether the user may see the module. */
export function isAccessibleModule(module: string, access = 'list'): boolean {
  if (app.config.modules.unsupportedModules.includes(module)) return false;
  return app.metadata.getModuleNames({ filter: 'visible', access }).includes(module);
}

export function isModuleVisible(module: string): boolean {
  return Boolean(app.metadata.get().modules_info?.[module]?.visible);
}

/** Returns whether every server has the module. All others are custom modules. */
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

/** Returns whether records of the module have an owner. */
export function supportsMyItems(module: string): boolean {
  return Boolean(app.metadata.getModule(module, 'fields')?.assigned_user_id);
}

/** Returns the status of a closed activity. Undefined for other modules, and in a company that has no such status. */
export function getClosedStatusValue(module: string): string | undefined {
  const status = CLOSED_STATUS[module];
  return status && hasStatus(module, status) ? status : undefined;
}

/** Companies can replace the statuses of a module with their own. */
export function hasStatus(module: string, status: string): boolean {
  const options = app.metadata.getField({ module, name: 'status' })?.options;
  const statuses = typeof options === 'string' ? app.lang.getAppListKeys(options) : [];
  return !statuses.length || statuses.includes(status);
}

/** Returns the names of the views that list the module's records. */
export function getModuleListViews(module: string): string[] {
  return ['list', ...(MORE_LIST_VIEWS[module] ?? [])];
}

/** Returns the CSS classes for the color of a module's icon. */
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
