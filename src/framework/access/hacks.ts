import { isEmpty, isPlainObject, mapValues, omit, pull } from 'lodash-es';
import { app } from '../app';
import type { AccessEntry, AccessMap } from './access-map';

declare module '../app' {
  interface Services {
    hacks: typeof hacks;
  }
}

const ACTIONS = 'access admin delete developer edit export import list massupdate view'.split(' ');
const NO_ACCESS = deny(ACTIONS);

/** On a phone these modules always have these rights, whatever the server says. */
const FIXED_RIGHTS: AccessMap = {
  Users: { delete: 'no' },
  zulo_Inbox: { create: 'no', admin: 'no' },
  UserSignatures: { create: 'no', admin: 'no', read: 'yes', access: 'yes' },
  EmailTemplates: { create: 'no', admin: 'no', read: 'yes' },
  // Servers don't describe this module to phones, and only send the dashboards that the user may see.
  Dashboards: { access: 'yes', list: 'yes', view: 'yes' },
};

/** Every user may see the tags of a record, even without the right to manage tags. */
const READING_TAGS = ['access', 'list', 'view'];
const TAGS_ONLY_READ: AccessEntry = {
  fields: {},
  ...deny(ACTIONS.filter((name) => !READING_TAGS.includes(name))),
};

/** Corrects the user's modules and rights where the server's don't fit a phone. */
export const hacks = { hackModuleList, hackAcls };

/** Keeps the modules that the metadata knows, and the shared inbox only if the user has rights on it. */
function hackModuleList(): void {
  const hasInbox = Boolean(app.user.getAcls().zulo_Inbox);
  // It may still be hidden from the previous user. Show it first, so that it keeps its place among the modules.
  if (hasInbox) app.metadata.showModule('zulo_Inbox');
  else app.metadata.hideModule('zulo_Inbox');
  const modules = app.user.get('module_list') ?? [];
  const known = app.metadata.getModules();
  pull(modules, ...modules.filter((module) => !Object.hasOwn(known, module)));
  if (hasInbox) addOnce(modules, 'zulo_Inbox');
}

function hackAcls(): void {
  const acls = app.user.getAcls();
  if (isEmpty(acls)) return;
  const modules = app.user.get('module_list') ?? [];
  if (!acls.Tags) addOnce(modules, 'Tags');
  const known = new Set([...modules, ...Object.keys(app.metadata.getModules())]);
  const complete = { Tags: TAGS_ONLY_READ, ...acls, Users: protectStatus(acls.Users) };
  app.user.set({
    acl: mapValues(complete, (entry, module) => ({
      ...(module === 'Tags' && entry.access ? omit(entry, READING_TAGS) : entry),
      ...(known.has(module) ? {} : NO_ACCESS),
      ...FIXED_RIGHTS[module],
    })),
  });
}

/**
 * Only administrators decide whether a colleague is active. The server sends an empty list when there are no field
 * rights.
 */
function protectStatus(users: AccessEntry = {}): AccessEntry {
  const fields = isPlainObject(users.fields) ? users.fields : {};
  return { ...users, fields: { ...fields, status: { create: 'no', write: 'no' } } };
}

function deny(actions: string[]): Record<string, string> {
  return Object.fromEntries(actions.map((action) => [action, 'no']));
}

function addOnce(modules: string[], module: string): void {
  if (!modules.includes(module)) modules.push(module);
}
