import { difference, intersection } from 'lodash-es';
import { app } from '../../framework/app';
import { addInseparable } from '../../framework/components/panel-fields';
import type { Attributes } from '../../framework/records/model';
import { isConnectivityError } from '../requests/failures';
import type { ServerCalls } from '../requests/server-calls';
import { type RecordRow, SyncActions } from '../sql/log-row';
import { listSources } from '../storage/values/calculated-values';

/**
 * The server has refused a change. Lists its fields that the user may no longer edit, together with the fields that
 * make no sense without them: an amount belongs to its currency, and a total to the quantity that it follows from.
 */
export async function findClosedFields(
  server: ServerCalls,
  row: RecordRow,
  names: string[],
): Promise<string[]> {
  const { _tx_bean_module: module } = row;
  const isNew = row._tx_action === SyncActions.CREATE;
  const record = app.data.createBean(module, isNew ? {} : await readRights(server, row));
  const closed = names.filter((name) => !app.acl.hasAccessToModel('edit', record, name));
  // A new record may need its total, which the user can have entered.
  const spoilt = isNew ? closed : addResults(closed, names, module);
  return addInseparable(spoilt, names, module);
}

/** Adds the fields whose formulas read the closed ones, or the results of each other. */
function addResults(closed: string[], names: string[], module: string): string[] {
  const results = difference(names, closed).filter((name) => {
    const { calculated, formula } = app.metadata.getField({ module, name }) ?? {};
    return calculated && intersection(listSources(formula), closed).length > 0;
  });
  return results.length ? addResults([...closed, ...results], names, module) : closed;
}

/** The device doesn't update records with waiting changes, so only the server knows the record's latest rights. */
async function readRights(server: ServerCalls, row: RecordRow): Promise<Attributes> {
  const { _tx_bean_module: module, _tx_bean_id: id } = row;
  const answer = server.askRecords<Attributes>({ module, id }, { fields: 'id' }, {});
  const { _acl } = await answer.catch((error): Attributes => {
    if (isConnectivityError(error)) throw error;
    return {};
  });
  return { id, _acl };
}
