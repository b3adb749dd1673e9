/*
 * Opens one picker over records of several modules and supplies its rows from a recipient search
 * on the server. The modules that the user may read become filters, and the chosen filter's
 * `module_list` goes into the list options together with the endpoint `findPeople`. That function
 * turns the list's parameters into a GET-style URL and adjusts the records before the list
 * receives them.
 */
import { omit } from 'lodash-es';
import { pickSeveral } from '../../../../fields/base/pick-several';
import type { TarvoField } from '../../../../fields/base/tarvo-field';
import { app } from '../../../../framework/app';
import type { Endpoint } from '../../../../framework/records/sync-options';
import { membersOf, recordsOf } from '../../../../framework/utils/members';
import { keepOneAddress } from './recipient-entry';

/** Modules whose records have e-mail addresses. */
const MODULES = ['Accounts', 'Contacts', 'Leads', 'Prospects', 'Users'];

/** Lets the user choose people and companies from all modules for a field. */
export async function openAddressBook(field: TarvoField): Promise<void> {
  // If no module passes both checks, only the filter for all records remains, with an empty
  // `module_list`.
  const modules = MODULES.filter(
    (module) => app.metadata.getModule(module) && app.acl.hasAccess('read', module),
  );
  const all = { id: 'all_records', name: app.lang.get('LBL_ALL', 'Emails'), active: true };
  await pickSeveral(field, {
    title: app.lang.get('LBL_EMAIL_ADDRESS_BOOK_TITLE', 'Emails'),
    isMixed: true,
    preset: 'none',
    isFilterEnabled: () => true,
    isSearchEnabled: true,
    isSortEnabled: false,
    listItemDataProvider: 'email-recipients-search',
    predefinedFilters: [
      { ...all, params: { module_list: modules } },
      ...modules.map((module) => {
        const name = app.lang.getModuleName(module, { plural: true });
        return { id: module, name, params: { module_list: [module] } };
      }),
    ],
    getListStateParams: (options) => {
      // With the filter for Contacts this is `['Contacts']`. Without a list in the parameters, all
      // readable modules are searched.
      const chosen = options.params?.module_list;
      return { ...options, module_list: Array.isArray(chosen) ? chosen : modules, endpoint: findPeople };
    },
  });
}

/** The server searches names and addresses by itself. It takes the search text instead of a filter. */
const findPeople: Endpoint = (method, _collection, { params = {}, apiOptions }, callbacks) => {
  // For example, `{ query: 'ann', view: 'list', offset: 20 }` leaves `offset=20` and `q=ann`.
  // Without a search text, `q` is left out.
  const { query: q, ...others } = omit(params, 'fields', 'filter', 'order_by', 'view');
  const url = app.api.buildURL('Mail/recipients/find', '', null, { ...others, ...(q ? { q } : {}) });
  const success: typeof callbacks.success = (answer, request) => {
    callbacks.success({ ...membersOf(answer), records: recordsOf(answer).map(keepOneAddress) }, request);
  };
  // `success` must follow the spread, or the caller's own callback would replace the wrapper and
  // get unadjusted records.
  return app.api.call(method, url, null, { ...callbacks, success }, apiOptions);
};
