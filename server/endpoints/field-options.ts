import { lists } from '../data/index.ts';
import { ApiError } from '../http/api-error.ts';
import type { Call } from './call.ts';

/** The accounts from which the user can send emails. */
export function listMailAccounts({ user }: Call): Record<string, string> {
  if (Object.keys(user.mailAccounts).length > 0) return user.mailAccounts;
  throw new ApiError('not_found', 'No account for sending emails is set up');
}

/** The possible values of a field, in the user's language: key to text. */
export function listFieldOptions({ crm, user, names }: Call): Record<string, string> {
  const options = crm.schema.module(names.module).fields.get(names.field)?.options;
  const list = typeof options === 'string' && Object.hasOwn(lists, options) ? lists[options] : undefined;
  if (!list) throw new ApiError('not_found', `${names.module} have no options for ${names.field}`);
  const choices = user.preferences.language === 'de_DE' ? list.de_DE : list.en_us;
  if (!Array.isArray(choices)) return choices;
  const pairs = choices.map((choice, index) => (Array.isArray(choice) ? choice : [String(index), choice]));
  return Object.fromEntries(pairs);
}
