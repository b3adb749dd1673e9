import { app } from '../../framework/app';
import type { BeanLink } from '../../framework/records/bean';

export interface RouteWishes {
  action?: string;
  /** The link from the parent record to this one. The address then includes both. */
  link?: string;
  /** Starts the address with the root of the current screen. */
  appendRoot?: boolean;
}

/** A record, or a list of records. The address of a list has no id. */
interface RouteSubject {
  module: string;
  id?: string;
  link?: BeanLink;
}

/** Builds the route to a record's screen or to a list. */
export function buildRoute(record: RouteSubject, { hash = {} }: { hash?: RouteWishes } = {}): string {
  const parent = hash.link ? record.link?.bean : undefined;
  const route = parent
    ? app.router.buildLinkRoute(parent.module, parent.id, hash.link, record.id, hash.action)
    : app.router.buildRoute(record.module, record.id, hash.action);
  const root = hash.appendRoot ? app.controller.getScreenContextRoot() : '';
  return [root, route].filter(Boolean).join('/');
}
