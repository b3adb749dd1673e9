import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import type { Endpoint } from '../../framework/records/sync-options';
import { membersOf } from '../../framework/utils/members';
import { pick } from '../../ui/pick';
import { baseProvider } from '../../views/list/item-data/base-provider';
import type { ProviderDefinition } from '../../views/list/item-data/list-item-data-provider';
import { buildAddress } from './docusign';
import { getText } from './signature-texts';

/** Shows a possible signer and the e-mail address that receives the documents. */
export const recipientProvider: ProviderDefinition & { name: string } = {
  name: 'signature-recipient',
  prepareItemData(recipient, view) {
    const data = baseProvider.prepareItemData.call(this, recipient, view);
    const { name, email, _module } = recipient.attributes;
    const address: unknown = Array.isArray(email) ? membersOf(email[0]).email_address : email;
    const lines = address ? [[{ text: address }]] : [];
    return {
      ...data,
      title: name,
      titlePart: undefined,
      moduleName: _module ?? recipient.module,
      badge: undefined,
      lines,
      side: [],
    };
  },
};

/**
 * Lets the user select the signers from the people of a record. Returns their data from the server, or nothing if the
 * user cancels. If the user selects nobody, the signing service asks for the signers.
 */
export async function chooseRecipients(module: string, id?: string): Promise<Attributes[] | undefined> {
  const endpoint: Endpoint = (method, _list, { apiOptions }, callbacks) => {
    const success: typeof callbacks.success = (answer, request) => callbacks.success(toPage(answer), request);
    const url = buildAddress('getListOfPossibleRecipients', { module, id });
    return app.api.call(method, url, null, { ...callbacks, success }, apiOptions);
  };
  const recipients = await pick({
    module,
    title: getText('LBL_SELECT_RECIPIENTS'),
    preset: 'none',
    isFilterEnabled: false,
    isSearchEnabled: false,
    multiselect: true,
    isOptional: true,
    // The server sends all people at once.
    isPaginationEnabled: false,
    listItemDataProvider: recipientProvider.name,
    extendLoadOptions: async (options) => ({ ...options, endpoint }),
  });
  return recipients?.map(({ attributes }) => attributes);
}

function toPage(answer: unknown): object {
  const { recipients: records = [], nextOffset, totalNumberOfRecipients: total } = membersOf(answer);
  return { records, next_offset: nextOffset, total };
}
