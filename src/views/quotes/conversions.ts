import { awaitHere } from '../../app/screens/await-here';
import { isOnline } from '../../app/utils/connection';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { checkOwnSent } from '../../offline/check-sent';
import { canMoveToQuote } from '../actions/convert-records';
import { readWhole } from '../actions/read-whole';

/** Opens a new quote that contains a revenue line item. */
export async function convertToQuote(item: TarvoBean): Promise<void> {
  const whole = await awaitHere(readWhole(item));
  if (!whole) return;
  const refusal = findRefusal(whole);
  if (refusal) {
    const messages = app.lang.get(refusal, item.module);
    app.alert.show('invalid_rli_error', { level: 'error', messages, autoClose: true });
    return;
  }
  app.controller.navigate('#Quotes/create', { data: { convertOptions: { parentModel: whole } } });
}

/** The label of the reason why a line item can't be quoted, if there is one. */
function findRefusal(item: TarvoBean): string | undefined {
  const { category_id, product_template_id, quote_id } = item.attributes;
  if (category_id && !product_template_id) return 'LBL_CONVERT_INVALID_RLI_PRODUCT';
  if (quote_id) return 'LBL_CONVERT_INVALID_RLI_ALREADYQUOTED';
  // The user has opened the menu before the record was loaded.
  return canMoveToQuote(item) ? undefined : 'ERR_NO_VIEW_ACCESS_ACTION';
}

/**
 * Asks the server to create an opportunity from a quote. A quote that has an opportunity keeps it, so repeating the
 * request after a lost response is safe.
 */
export async function convertToOpportunity(quote: TarvoBean): Promise<void> {
  const action = app.lang.get('LBL_CONVERT');
  if (!(await app.dialogs.showConfirm(app.lang.get('LBL_QUOTES_GENERATE_OPPORTUNITY'), { action }))) return;
  const opportunityId = await awaitHere(createOpportunity(quote));
  if (opportunityId) app.controller.navigate(`Opportunities/${opportunityId}`);
}

/** Returns the id, or nothing if the server hasn't created it. */
async function createOpportunity(quote: TarvoBean): Promise<unknown> {
  const { module, id } = quote;
  // The server takes the amounts that it has.
  if (!(await checkOwnSent([quote]))) return undefined;
  const answer = await app.data.syncAsync({
    loader: { method: 'create', url: app.api.buildURL(module, 'opportunity', { id }) },
    alerts: { loading: app.lang.get('LBL_QUOTE_TO_OPPORTUNITY_STATUS', module), error: describeFailure },
  });
  const { id: opportunity_id, name: opportunity_name } = membersOf(membersOf(answer).record);
  if (!opportunity_id) return undefined;
  quote.set({ opportunity_id, opportunity_name });
  app.controller.layoutManager.noteChange({ module: 'Opportunities' });
  return opportunity_id;
}

function describeFailure(error: unknown): string {
  if (!isOnline()) return app.lang.get('LBL_OPERATION_NOT_AVAILABLE_OFFLINE');
  const { status, message } = error instanceof HttpError ? error : {};
  if (status === 0) return app.lang.get('ERR_MOBILE_CONNECTION_FAILED');
  return message || app.lang.get('LBL_ERROR');
}
