import { compact } from 'lodash-es';
import { app } from '../app';

/** Records that are made for another one, which adds them up, by module, and the module of that record. */
export const OWNERS: Record<string, string> = {
  EmailParticipants: 'Emails',
  ProductBundles: 'Quotes',
  Products: 'ProductBundles',
  ProductBundleNotes: 'ProductBundles',
  RevenueLineItems: 'Opportunities',
  PurchasedLineItems: 'Purchases',
};

/**
 * The modules whose records also change with a record of this one: the server adds it up, and copies values of a deal, such as
 * its stage, to its line items.
 */
export function listChangedAlong(module: string): string[] {
  const owner = OWNERS[module] ?? '';
  const parts = Object.keys(OWNERS).filter((each) => OWNERS[each] === module);
  return compact([OWNERS[owner] ?? owner, ...parts]);
}

/** Their line items have lists and screens of their own. */
const WITH_FREE_ITEMS = ['Opportunities', 'Purchases'];

/**
 * Whether a record and its parts are one document: they share a currency, and no part is useful without the others.
 */
export function isDocument(module: string): boolean {
  return !WITH_FREE_ITEMS.includes(module) && Object.values(OWNERS).includes(module);
}

/**
 * Whether a record is there by itself, whatever link has led to it. Comments can only be read through their link, and the parts
 * of a document are nothing without it.
 */
export function existsByItself(module: string): boolean {
  const isOnlyListed = app.config.modules.nonReadableModules.includes(module);
  return !isOnlyListed && !isDocument(OWNERS[module] ?? '');
}
