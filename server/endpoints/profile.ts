import { may } from '../crm/access.ts';
import { presenterOf } from '../crm/record-answer.ts';
import { planSave } from '../crm/record-save.ts';
import { hashOfUser } from '../crm/users.ts';
import { bodyMembers, isObject } from '../http/api-request.ts';
import type { Call } from './call.ts';

/** The signed-in user: their record, rights, and formats for dates and numbers. */
export function readProfile({ crm, user }: Call) {
  const record = crm.records.get('Users', user.id);
  const modules = [...crm.schema.modules.values()];
  const menu = modules.filter(({ name, definition }) => definition.tab !== false && may(user, 'list', name));
  return {
    current_user: {
      ...presenterOf({ crm, user, module: 'Users' })(record),
      type: user.isAdministrator ? 'admin' : 'user',
      // Managers can see the forecasts of their team.
      is_manager: [...crm.records.all('Users')].some(({ reports_to_id }) => reports_to_id === user.id),
      is_top_level_manager: !record.reports_to_id,
      reports_to_id: record.reports_to_id,
      module_list: menu.map(({ name }) => name),
      acl: {
        ...user.acl,
        ...Object.fromEntries(modules.map(({ name }) => [name, { fields: {}, ...user.acl[name] }])),
      },
      preferences: user.preferences,
      _hash: hashOfUser(user),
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

/** Stores the preferences from the request, and returns them with the user's new hash. */
export function changePreferences({ user, request }: Call) {
  const changes = bodyMembers(request.body);
  user.preferences = { ...user.preferences, ...changes };
  return { ...changes, _hash: hashOfUser(user) };
}

/** Stores data that a client needs on its next visit, and returns all stored data of the user. */
export function exchangeLastStates({ user, request }: Call) {
  const { values } = bodyMembers(request.body);
  if (isObject(values)) user.lastStates = { ...user.lastStates, ...values };
  return user.lastStates;
}
