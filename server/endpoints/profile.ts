import { may } from '../crm/access.ts';
import { hashOf } from '../crm/hash.ts';
import { presenterOf } from '../crm/record-answer.ts';
import { planSave } from '../crm/record-save.ts';
import { bodyMembers, isObject } from '../http/api-request.ts';
import type { Call } from './call.ts';

/** The signed-in user: their record, what they may do, and how they like dates and numbers written. */
export function readProfile({ crm, user }: Call) {
  const record = crm.records.get('Users', user.id);
  const modules = [...crm.schema.modules.values()];
  const menu = modules.filter(({ name, definition }) => definition.tab !== false && may(user, 'list', name));
  return {
    current_user: {
      ...presenterOf({ crm, user, module: 'Users' })(record),
      type: user.isAdministrator ? 'admin' : 'user',
      // Heads see the forecasts of their people.
      is_manager: [...crm.records.all('Users')].some(({ reports_to_id }) => reports_to_id === user.id),
      is_top_level_manager: !record.reports_to_id,
      reports_to_id: record.reports_to_id,
      module_list: menu.map(({ name }) => name),
      acl: {
        ...user.acl,
        ...Object.fromEntries(modules.map(({ name }) => [name, { fields: {}, ...user.acl[name] }])),
      },
      preferences: user.preferences,
      _hash: hashOf(user.preferences),
      cookie_consent: user.cookieConsent,
      roles: [],
      licenses: [],
    },
  };
}

export function changeProfile(call: Call) {
  const { crm, user, request } = call;
  const { preferred_language, cookie_consent, ...values } = bodyMembers(request.body);
  planSave({ crm, user, module: 'Users' }, crm.records.get('Users', user.id), values)();
  if (typeof preferred_language === 'string') user.preferences.language = preferred_language;
  if (cookie_consent !== undefined) user.cookieConsent = cookie_consent === true;
  return readProfile(call);
}

/** Stores the preferences that are sent and answers them with the new hash of all. */
export function changePreferences({ user, request }: Call) {
  const changes = bodyMembers(request.body);
  user.preferences = { ...user.preferences, ...changes };
  return { ...changes, _hash: hashOf(user.preferences) };
}

/** Keeps what a client wants to find again on its next visit, and answers all that is kept for the user. */
export function exchangeLastStates({ user, request }: Call) {
  const { values } = bodyMembers(request.body);
  if (isObject(values)) user.lastStates = { ...user.lastStates, ...values };
  return user.lastStates;
}
