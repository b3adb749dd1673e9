import { isEqual, pickBy } from 'lodash-es';
import { isOnline } from '../../app/utils/connection';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { getChangesStart } from '../../framework/utils';
import { membersOf, recordsOf } from '../../framework/utils/members';
import { isConnectivityError, reportLater } from '../../offline/requests/failures';
import type { CallerSources } from '../sync-state';
import { type CallerIdContact, toContact } from './caller-id-contact';

/** Milliseconds between two checks of the connection. */
const PROBE_DELAY = 5000;

/** What the user may see of callers has changed since the sync started. */
export class SourcesChanged extends Error {}

interface PageOptions {
  offset: number;
  /** The number of records before the offset to read again. */
  overlap: number;
  /**
   * Requests the changes since this time of the server, including deleted records. Without it, requests all contacts
   * with a number.
   */
  since?: string;
}

interface Page {
  contacts: CallerIdContact[];
  /** Undefined after the last page. */
  nextOffset?: number;
}

/** Fetches a page of callers, the last changed first. Returns undefined if the sync was stopped. */
export function fetchCallers(
  module: string,
  options: PageOptions,
  signal: AbortSignal,
): Promise<Page | undefined> {
  return untilAnswered(() => requestPage(module, options), signal);
}

/** Asks the server for its time, because the phone's clock may be wrong. Returns undefined if the sync was stopped. */
export function fetchServerTime(signal: AbortSignal): Promise<string | undefined> {
  const url = app.api.buildURL('ping', 'whattimeisit');
  const send = () => app.api.callAsync('read', url, undefined, { skipMetadataHash: true });
  return untilAnswered(async () => String(await send()), signal);
}

/** If there is no connection, or the metadata is outdated, waits until the server can answer. */
async function untilAnswered<Answer>(
  send: () => Promise<Answer>,
  signal: AbortSignal,
): Promise<Answer | undefined> {
  const end = new Promise<undefined>((resolve) => {
    signal.addEventListener('abort', () => resolve(undefined), { once: true });
  });
  while (!signal.aborted) {
    try {
      return await Promise.race([send(), end]);
    } catch (error) {
      if (signal.aborted) break;
      if (!(error instanceof HttpError)) throw error;
      if (error.status === 412) await untilSynced(error, signal);
      else if (isConnectivityError(error) && !isSignInOver(error)) await untilOnline(signal);
      else throw error;
    }
  }
  return undefined;
}

async function requestPage(module: string, { offset, overlap, since }: PageOptions): Promise<Page> {
  const phoneFields = getPhoneFields(module);
  // A changed record may have lost its last number, so include records without one.
  const filter = since
    ? [{ date_modified: { $gt: getChangesStart(since) } }]
    : [{ $or: phoneFields.map((name) => ({ [name]: { $not_empty: '' } })) }];
  const url = app.api.buildURL(module, undefined, null, {
    order_by: 'date_modified:desc',
    max_num: app.config.callerId.pageSize + overlap,
    offset: offset - overlap,
    fields: [...phoneFields, 'full_name', 'date_modified'].join(),
    filter,
    deleted: Boolean(since),
  });
  const answer = await app.api.callAsync('read', url);
  const records = recordsOf(answer);
  const next = Number(membersOf(answer).next_offset ?? -1);
  return {
    contacts: records.map((record) => toContact(record, phoneFields)),
    nextOffset: records.length && next > 0 ? next : undefined,
  };
}

export function listSources(): CallerSources {
  const modules = app.callerId?.getAvailableModules() ?? [];
  return pickBy(Object.fromEntries(modules.map((module) => [module, getPhoneFields(module)])), 'length');
}

function getPhoneFields(module: string): string[] {
  const { phoneFields = [] } = app.contextMetaManager.getContextMeta('all', module) ?? {};
  return phoneFields.map(({ name }) => name).filter((field) => app.acl.hasAccess('view', module, { field }));
}

/** Waiting doesn't help here: the user has to sign in again. */
function isSignInOver({ status, code }: HttpError): boolean {
  return status === 401 || code === 'invalid_grant';
}

async function untilOnline(signal: AbortSignal): Promise<void> {
  await new Promise<void>((resolve) => {
    const probe = setInterval(() => isOnline() && end(), PROBE_DELAY);
    const end = () => {
      clearInterval(probe);
      resolve();
    };
    signal.addEventListener('abort', end, { once: true });
  });
}

/** Asks the user to sync with the server, and waits until that is done. */
async function untilSynced(error: HttpError, signal: AbortSignal): Promise<void> {
  const sources = listSources();
  await new Promise<void>((resolve) => {
    app.events.once('app:sync:complete', resolve);
    signal.addEventListener('abort', () => resolve(), { once: true });
    reportLater(error);
  });
  if (!signal.aborted && !isEqual(sources, listSources())) throw new SourcesChanged();
}
