import { HttpError } from '../../framework/api/http-error';
import { isConnectivityError } from '../requests/failures';
import type { PushOutcome } from '../storage/push-outcome';

const CONFLICT = 409;
const SERVER_FAULT = 500;

/** What the server's refusal of a change means for it. */
export function judgeRefusal(error: unknown, changedId?: string): PushOutcome {
  // The device itself has failed: the change is as good as before.
  if (!(error instanceof HttpError) || isConnectivityError(error)) return { kind: 'later' };
  const { status, message } = error;
  if (error.isGone) return { kind: 'gone' };
  if (status !== CONFLICT) return { kind: 'refused', status, message: message || undefined };
  const { id, date_modified, ...values } = error.newerRecord ?? {};
  const isOfChange = typeof id === 'string' && id === changedId;
  // A conflict with nothing, or with another record, isn't solved by sending the change again.
  if (!isOfChange || typeof date_modified !== 'string') return { kind: 'refused', status: SERVER_FAULT };
  return { kind: 'conflict', record: { ...values, id, date_modified } };
}
