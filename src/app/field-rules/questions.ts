import { isEqual, uniqWith } from 'lodash-es';
import type { RelatedFieldRequest } from '../../expressions/index';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { versionCompare } from '../../framework/utils/versions';
import { takeFailureText } from '../errors/take-failure-text';

/** The server knows these functions, in requests and responses, by their original name. */
const FIRST_NAMES: Record<string, string> = { rollupCurrencySum: 'rollupSum', rollupAvg: 'rollupAve' };

/** Older servers expect the questions in the query string. */
const POST_VERSION = '10.0';

/** Requests totals and other values of related records: `{ link: { rollupSum: { amount: '15.00' }, count: 1 } }`. */
export function getRelatedFieldValues(
  { module, id }: TarvoBean,
  questions: RelatedFieldRequest[],
): Promise<unknown> {
  const named = questions.map((each) => ({ ...each, type: FIRST_NAMES[each.type] ?? each.type }));
  const fields = uniqWith(named, isEqual);
  const isPost = versionCompare(app.metadata.getServerInfo().version, POST_VERSION, '>=');
  const query = isPost ? undefined : { module, fields: JSON.stringify(fields) };
  const url = app.api.buildURL('ExpressionEngine', 'related', { id }, query);
  const answer = isPost
    ? app.api.callAsync('create', url, { id, action: 'related', module, fields })
    : app.api.callAsync('read', url);
  return answer.catch((error) => {
    app.error.handleHttpError(error);
    throw error;
  });
}

/** Requests fields of another record. */
export async function askFields(module: string, id: string, fields: string[]): Promise<Attributes> {
  const record = app.data.createBean(module, { id });
  await record.fetchAsync({ fields, backgroundSync: true, isServerFirst: true });
  return record.attributes;
}

/** Finds the user with a user name. Returns nothing if there is no such user. */
export async function askUser(userName: string): Promise<Attributes | undefined> {
  const users = await app.data.createBeanCollection('Users').fetchAsync({
    fields: ['full_name'],
    limit: 1,
    filter: [{ user_name: userName }],
    backgroundSync: true,
    error: () => {
      app.alert.show('server-error', {
        level: 'error',
        title: app.lang.get('ERR_GENERIC_TITLE'),
        messages: [app.lang.get('ERR_ASSIGNTO_ACTION'), takeFailureText()],
      });
    },
  });
  return users.at(0)?.attributes;
}
