import { app } from '../../framework/app';
import type { BeanLink } from '../../framework/records/bean';

export interface RouteWishes {
  action?: string;
  /** Leads to the record through this link of the record that it belongs to. */
  link?: string;
  /** Keeps the root of the screen on show. */
  appendRoot?: boolean;
}

/** A record, or a list of records, whose address has no id. */
interface RouteSubject {
  module: string;
  id?: string;
  link?: BeanLink;
}

/** The route of a record's screen, or of one for a whole list. */
export function buildRoute(record: RouteSubject, { hash = {} }: { hash?: RouteWishes } = {}): string {
  const parent = hash.link ? record.link?.bean : undefined;
  const route = parent
    ? app.router.buildLinkRoute(parent.module, parent.id, hash.link, record.id, hash.action)
    : app.router.buildRoute(record.module, record.id, hash.action);
  const root = hash.appendRoot ? app.controller.getScreenContextRoot() : '';
  return [root, route].filter(Boolean).join('/');
}
