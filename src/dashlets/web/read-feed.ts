import { isOnline } from '../../app/utils/connection';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import type { Connector } from '../../framework/records/connectors';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { ExplainedError } from '../base/explained-error';

/** A short post on a social network. */
export interface FeedPost {
  id: string;
  name: string;
  screenName: string;
  /** The URL of the author's picture. */
  picture?: string;
  text: string;
  date?: Date;
  /** The app that the post was written with. */
  source: string;
}

const CONNECTOR = 'ext_rest_twitter';
const NAME_FIELDS = ['name', 'account_name', 'full_name'];

/**
 * Returns the account whose posts belong to a record: the record's account field, otherwise its name without spaces.
 */
export function getFeedAccount(record?: TarvoBean): string {
  if (!record) return '';
  const mapping = app.connectorsManager.getConnectorModuleFieldMapping(CONNECTOR, record.module);
  const names = ['twitter', mapping.name, ...NAME_FIELDS].map((field) => (field ? record.get(field) : ''));
  return String(names.find(Boolean) ?? '').replace(/\s/g, '');
}

/** Loads the latest posts of an account. The server requests them from the network. */
export async function readFeed(
  account: string,
  count: number,
  read: (url: string) => Promise<unknown>,
): Promise<FeedPost[]> {
  const ask = async () => {
    // Without this check, the error would say that the server has no connector.
    if (!isOnline()) throw new Error('The messages take a connection');
    const { connectorHash } = await findConnector();
    const path = `twitter/${encodeURIComponent(account)}`;
    return read(app.api.buildURL('connector', path, null, { count, connectorHash }));
  };
  const answer = await ask().catch((error) => {
    if (!isRefused(error)) throw error;
    // The server's setup may have changed in the meantime.
    return refreshConnectors()
      .then(ask)
      .catch((failure) => {
        if (!isRefused(failure)) throw failure;
        throw new ExplainedError(`${app.lang.get('LBL_ERROR_CANNOT_FIND_TWITTER')} ${account}`);
      });
  });
  return Array.isArray(answer) ? answer.map(readPost) : [];
}

function isRefused(error: unknown): boolean {
  return error instanceof HttpError && error.isRefusal;
}

function refreshConnectors(): Promise<unknown> {
  return new Promise((resolve) => app.connectorsManager.getConnectors(resolve, () => resolve(undefined)));
}

function findConnector(): Promise<Connector> {
  return new Promise((resolve, reject) => {
    app.connectorsManager.checkConnector({
      name: CONNECTOR,
      criteria: ['eapm_bean', 'test_passed'],
      success: resolve,
      error: (connector, failure) => {
        if (failure) reject(failure);
        const hasFailed = connector?.testing_enabled && !connector.test_passed;
        const label = hasFailed ? 'LBL_CONNECT_TEST_FAIL' : 'LBL_CONFIGURE_TWITTER';
        reject(new ExplainedError(app.lang.get(label)));
      },
    });
  });
}

/** Reads a post. A shared post shows the text of its original author. */
export function readPost(post: unknown): FeedPost {
  const { id_str, text, source, created_at, retweeted_status, user } = membersOf(post);
  const { name, screen_name, profile_image_url_https: picture } = membersOf(user);
  const original = membersOf(retweeted_status);
  const author = membersOf(original.user).screen_name;
  return {
    id: String(id_str),
    name: String(name ?? ''),
    screenName: String(screen_name ?? ''),
    picture: String(picture).startsWith('https://') ? String(picture) : undefined,
    text: author ? `RT @${author}: ${original.text}` : String(text ?? ''),
    date: readDate(String(created_at)),
    source: toPlainText(String(source ?? '')),
  };
}

/** Parses a date such as "Fri Jun 05 09:30:00 +0000 2026". */
function readDate(text: string): Date | undefined {
  const [, month, day, time, zone, year] = text.split(' ');
  const date = new Date(`${month} ${day} ${year} ${time} ${zone}`);
  return Number.isNaN(date.getTime()) ? undefined : date;
}

/** The source arrives as an HTML link. */
function toPlainText(markup: string): string {
  return new DOMParser().parseFromString(markup, 'text/html').body.textContent;
}
