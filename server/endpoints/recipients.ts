/*
 * Searches several modules at once for records with an email address, and stores addresses that
 * were typed in. The search keeps what the user may see, joins the hits module by module and cuts
 * the page last, so one page can span modules.
 */
import { may } from '../crm/access.ts';
import { isEmpty } from '../crm/field-kinds.ts';
import { presenterOf } from '../crm/record-answer.ts';
import { cutPage } from '../crm/record-list.ts';
import { findHits, wordsOf } from '../crm/search.ts';
import { bodyMembers } from '../http/api-request.ts';
import type { Call } from './call.ts';

const RECIPIENT_FIELDS = ['id', 'name', 'email', 'email1'];

/** Finds people and companies with an email address, by name or address. */
export function findRecipients({ crm, user, request }: Call) {
  const { q = '', module_list: named } = request.query;
  const modules =
    typeof named === 'string' && named !== '' ? named.split(',') : [...crm.schema.modules.keys()];
  const hits = modules.flatMap((module) => {
    // An unknown module, or one the user may not list, is skipped instead of refused, so the
    // others still give results.
    if (!crm.schema.modules.get(module)?.fields.has('email') || !may(user, 'list', module)) return [];
    const records = [...crm.records.all(module)].filter(
      (record) => !isEmpty(record.email) && may(user, 'view', module, record),
    );
    return findHits({ crm, user, module }, records, wordsOf(String(q)), ['name', 'email1']);
  });
  const { items, next_offset } = cutPage(hits, request.query);
  // Each hit brings the scope of its own module, since a page can mix them.
  return {
    next_offset,
    records: items.map(({ scope, record }) => presenterOf(scope, RECIPIENT_FIELDS)(record)),
  };
}

/** Adds an address that a user has typed. If it already exists, returns the existing one. */
export function enterAddress({ crm, request }: Call) {
  const { email_address } = bodyMembers(request.body);
  return { ...crm.addresses.enter(String(email_address ?? '')), _module: 'EmailAddresses' };
}
