import { app } from '../../framework/app';
import type { Bean } from '../../framework/records/bean';

export interface RouteWishes {
  action?: string;
  /** Leads to the record through this link of the record that it belongs to. */
  link?: string;
  /** Keeps the root of the screen on show. */
  appendRoot?: boolean;
}

/** The route of a record's screen. */
export function buildRoute(record: Bean, { hash = {} }: { hash?: RouteWishes } = {}): string {
  const parent = hash.link ? record.link?.bean : undefined;
  const route = parent
    ? app.router?.buildLinkRoute(parent.module, parent.id, hash.link, record.id, hash.action)
    : app.router?.buildRoute(record.module, record.id, hash.action);
  const root = hash.appendRoot ? app.controller?.getScreenContextRoot() : '';
  return [root, route].filter(Boolean).join('/');
}
