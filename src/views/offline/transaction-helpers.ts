import { findKey, isString, map } from 'lodash-es';
import { FILE_REFUSALS, nameFile } from '../../app/errors/error-alerts';
import { explainRefusal } from '../../app/errors/refused-values';
import { nameInSentence } from '../../app/utils/names-in-sentences';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import {
  type LogRow,
  NO_PLACE,
  PASSING_ERRORS,
  RESTING,
  UNANSWERED,
  UNREADABLE,
} from '../../offline/sql/log-row';
import { listRefusedFiles } from '../../offline/storage/log/refused-files';

/** Helpers that describe the changes waiting on the device. The template's data has the change as `model`. */
export const transactionHelpers = {
  getErrorDescription,
  getTxLogActionExplanation,
  getTxLogActionName,
  getTxLogItemStatusClass,
  getTxLogModuleName,
  getTxLogNeededChange,
};

/** A change as stored in the log. */
interface Transaction {
  _tx_action: number;
  _tx_bean_module: string;
  _tx_related_module: string;
  /** The changed fields by name. */
  _tx_updated_fields?: Record<string, { after?: unknown } | undefined>;
  /** Status of the server's last response, if it rejected the change. */
  _tx_error?: string;
  _tx_error_count?: number;
  /** The changed record as stored on the device. Undefined when it is gone. */
  bean?: Attributes;
  /** The record whose link was used. */
  related?: Attributes;
  /** The change that must be sent first, but can't be. */
  needed?: Transaction;
}

interface TransactionData {
  model: TarvoBean;
}

function getTransaction({ model }: TransactionData): Transaction {
  // The log's records are created from its rows.
  return model.attributes as Transaction & Attributes;
}

/** The name of an action, such as "CREATE", for its code in the log. */
function getAction(code: number): string | undefined {
  return findKey(app.offline?.SyncActions, (each) => each === code);
}

function getTxLogActionName(code: number): string {
  const action = getAction(code);
  return action ? app.lang.get(`LBL_ACTION_${action}`) : '';
}

function getTxLogModuleName(this: TransactionData): string {
  return app.lang.getModuleName(getTransaction(this)._tx_bean_module, { plural: true });
}

/** Describes in a sentence what the user did. */
function getTxLogActionExplanation(this: TransactionData): string {
  return explain(getTransaction(this));
}

/** Names the change that this one waits for. Empty when it doesn't wait. */
function getTxLogNeededChange(this: TransactionData): string {
  const { needed } = getTransaction(this);
  return needed ? app.lang.get('LBL_OFFLINE_WAITS_FOR', undefined, { change: explain(needed) }) : '';
}

function explain(transaction: Transaction): string {
  const { _tx_bean_module: module, _tx_related_module: relatedModule, bean, related } = transaction;
  const action = getExactAction(transaction);
  if (!action) return 'Unknown action';
  return app.lang.get(`LBL_ACTION_${action}_EXPLANATION`, undefined, {
    module: app.lang.getModuleName(module),
    name: bean || action !== 'DELETE' ? getStoredName(module, bean) : app.lang.get('LBL_RECORD_DELETED'),
    relatedModule: app.lang.getModuleName(relatedModule),
    relatedName: getStoredName(relatedModule, related),
  });
}

/** The log uses one code for both directions of a toggle, and one for all new records. */
function getExactAction({ _tx_action, _tx_updated_fields, related }: Transaction): string | undefined {
  const action = getAction(_tx_action);
  if (action === 'FAVORITE' && !_tx_updated_fields?.my_favorite?.after) return 'UNFAVORITE';
  if (action === 'FOLLOW' && !_tx_updated_fields?.following?.after) return 'UNFOLLOW';
  return action === 'CREATE' && related ? 'CREATE_RELATED' : action;
}

/** Not every record is stored on the device, so a missing one isn't necessarily deleted. */
function getStoredName(module: string, record?: Attributes): string {
  if (!record) return app.lang.get('LBL_RECORD_NOT_STORED');
  return nameInSentence(app.data.createBean(module, record));
}

function getTxLogItemStatusClass(this: TransactionData): string {
  const { _tx_error, _tx_error_count } = getTransaction(this);
  if (!_tx_error_count) return '';
  return PASSING_ERRORS.includes(String(_tx_error)) ? 'warning' : 'error';
}

const DESCRIPTIONS: Record<string, string | undefined> = {
  403: 'ERR_MOBILE_NOT_AUTHORIZED',
  404: 'ERR_OFFLINE_SYNC_GONE',
  409: 'ERR_OFFLINE_SYNC_CONFLICT',
  [NO_PLACE]: 'ERR_OFFLINE_SYNC_NO_PLACE',
  412: 'ERR_MOBILE_METADATA_CHANGED',
  ...FILE_REFUSALS,
  500: 'ERR_MOBILE_INTERNAL',
  [UNANSWERED]: 'ERR_OFFLINE_SYNC_UNANSWERED',
  [UNREADABLE]: 'ERR_OFFLINE_FILE_UNREADABLE',
  [RESTING]: 'ERR_OFFLINE_FILE_UNANSWERED',
};

/** Why the server rejected a change, and which files it is about. */
function getErrorDescription(this: TransactionData, ...reason: Parameters<typeof describeError>): string {
  const row: unknown = getTransaction(this);
  const files = map(listRefusedFiles(row as LogRow), 'name');
  return nameFile({ fileName: files.join(', ') }, describeError(...reason));
}

/** The app's text for the refusal or for its status, or the server's message, or the status when there is no message. */
function describeError(
  status: string,
  message?: unknown,
  module?: unknown,
  code?: LogRow['_tx_error_code'],
): string {
  const { text, isKnown } = explainRefusal({ code, message: isString(message) ? message : '' }, module);
  const label = isKnown ? undefined : DESCRIPTIONS[status];
  return label ? app.lang.get(label, undefined, { code: status }) : text || status;
}
