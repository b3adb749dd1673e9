import type { SampleData, SampleOptions } from '../module-definition.ts';

export { appStrings } from './app-strings.ts';
export { lists } from './lists.ts';
export { type FieldAccess, type ModuleAccess, type SampleUser, users } from './users.ts';

/** Makes the first records of the server. The same options give the same data; only dates follow `now`. */
export function createSampleData(options: SampleOptions = {}): SampleData {
  const now = (options.now ?? new Date()).toISOString();
  const common = {
    date_entered: now,
    date_modified: now,
    assigned_user_id: 'user-sally',
    created_by: 'user-sally',
  };
  return {
    records: {
      Accounts: [{ ...common, id: 'account-1', name: 'Harbour Bakery', phone_office: '+351 21 000 0101' }],
      Contacts: [
        {
          ...common,
          id: 'contact-1',
          first_name: 'Inês',
          last_name: 'Duarte',
          account_id: 'account-1',
          email: [],
        },
      ],
    },
    links: { accounts_contacts: [['account-1', 'contact-1']] },
  };
}
