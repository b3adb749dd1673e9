import { isOnline } from '../../app/utils/connection';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import type { Connector } from '../../framework/records/connectors';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { ExplainedError } from '../base/explained-error';

/** A short message of somebody in a social network. */
export interface FeedPost {
  id: string;
  name: string;
  screenName: string;
  /** Address of the author's picture. */
  picture?: string;
  text: string;
  date?: Date;
  /** The app that it was written with. */
  source: string;
}

const CONNECTOR = 'ext_rest_twitter';
const NAME_FIELDS = ['name', 'account_name', 'full_name'];

/** Finds out whose messages belong to a record: an account's own field comes first, then its name without blanks. */
export function getFeedAccount(record?: TarvoBean): string {
  if (!record) return '';
  const mapping = app.connectorsManager.getConnectorModuleFieldMapping(CONNECTOR, record.module);
  const names = ['twitter', mapping.name, ...NAME_FIELDS].map((field) => (field ? record.get(field) : ''));
  return String(names.find(Boolean) ?? '').replace(/\s/g, '');
}

/** The latest messages of an account. The server reads them from the network. */
export async function readFeed(
  account: string,
  count: number,
  read: (url: string) => Promise<unknown>,
): Promise<FeedPost[]> {
  const ask = async () => {
    // Otherwise the server would seem to have no connector.
    if (!isOnline()) throw new Error('The messages take a connection');
    const { connectorHash } = await findConnector();
    const path = `twitter/${encodeURIComponent(account)}`;
    return read(app.api.buildURL('connector', path, null, { count, connectorHash }));
  };
  const answer = await ask().catch((error) => {
    if (!(error instanceof HttpError) || !error.code) throw error;
    // The server may have been set up anew meanwhile.
    return refreshConnectors()
      .then(ask)
      .catch(() => {
        throw new ExplainedError(`${app.lang.get('LBL_ERROR_CANNOT_FIND_TWITTER')} ${account}`);
      });
  });
  return Array.isArray(answer) ? answer.map(readPost) : [];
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
      error: (connector) => {
        const hasFailed = connector?.testing_enabled && !connector.test_passed;
        const label = hasFailed ? 'LBL_CONNECT_TEST_FAIL' : 'LBL_CONFIGURE_TWITTER';
        reject(new ExplainedError(app.lang.get(label)));
      },
    });
  });
}

/** A message that was passed on is told in the words of its first author. */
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

/** "Fri Jun 05 09:30:00 +0000 2026". */
function readDate(text: string): Date | undefined {
  const [, month, day, time, zone, year] = text.split(' ');
  const date = new Date(`${month} ${day} ${year} ${time} ${zone}`);
  return Number.isNaN(date.getTime()) ? undefined : date;
}

/** It comes as a link. */
function toPlainText(markup: string): string {
  return new DOMParser().parseFromString(markup, 'text/html').body.textContent;
}
