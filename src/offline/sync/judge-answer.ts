import { HttpError } from '../../framework/api/http-error';
import { isConnectivityError, mayHaveArrived } from '../requests/failures';
import { OfflineError } from '../storage/offline-error';
import type { PushOutcome } from '../storage/push-outcome';

const SERVER_FAULT = 500;

/** Decides what to do with a change after an error: the server has refused it or failed, or hasn't answered. */
export function judgeError(error: unknown, changedId?: string): PushOutcome {
  if (error === OfflineError.FileUnreadableError) return { kind: 'unreadable' };
  // The device itself has failed, so the change can be sent again.
  if (!(error instanceof HttpError)) return { kind: 'later' };
  if (isConnectivityError(error)) return { kind: 'later', ...(!mayHaveArrived(error) && { isUnsent: true }) };
  const { status, message, code } = error;
  if (error.isGone) return { kind: 'gone' };
  if (!error.isConflict) return { kind: 'failed', status, message: message || undefined, code };
  const { id, date_modified, ...values } = error.newerRecord ?? {};
  const isOfChange = typeof id === 'string' && id === changedId;
  // Sending the change again doesn't help if the conflict names no record, or another one.
  if (!isOfChange || typeof date_modified !== 'string') return { kind: 'failed', status: SERVER_FAULT };
  return { kind: 'conflict', record: { ...values, id, date_modified } };
}
