import { randomUUID } from 'node:crypto';
import { demand } from '../crm/access.ts';
import { findRelated, planSave } from '../crm/record-save.ts';
import type { StoredRecord } from '../crm/record-store.ts';
import { ApiError } from '../http/api-error.ts';
import { bodyMembers, isObject } from '../http/api-request.ts';
import { activityModules } from '../modules/activities.ts';
import type { Call } from './call.ts';
import { findRecord } from './records.ts';

/** The records that a lead can become, in the order of creation: each refers to earlier ones. */
const TARGETS = ['Accounts', 'Contacts', 'Opportunities'];

/** The links from a lead to the records that it became. */
const RESULT_LINKS = {
  Accounts: 'account_link',
  Contacts: 'contact_link',
  Opportunities: 'opportunity_link',
};

/** Converts a lead to a customer. For each module, it creates a new record or uses an existing one. */
export function convertLead(call: Call) {
  const { crm, user } = call;
  const lead = findRecord({ ...call, names: { ...call.names, module: 'Leads' } });
  demand(user, 'edit', 'Leads', lead);
  // Browsers send a request again when the connection drops before the answer.
  if (lead.converted) throw new ApiError('edit_conflict', 'The lead has been converted already');
  const { modules, transfer_activities_action } = bodyMembers(call.request.body);
  const chosen = bodyMembers(modules);
  if (!chosen.Contacts) throw new ApiError('missing_parameter', 'A lead has to become a contact');

  const ids: Record<string, string> = {};
  const plans = TARGETS.flatMap((module) => {
    const values = chosen[module];
    if (!isObject(values)) return [];
    const known = crm.records.find(module, values.id);
    const id = known?.id ?? String(values.id || randomUUID());
    ids[module] = id;
    const account = module !== 'Accounts' && ids.Accounts ? { account_id: ids.Accounts } : {};
    const body = { ...values, ...account, ...describeLineItems(values, account), id };
    return [{ module, save: known ? () => known : planSave({ crm, user, module }, undefined, body) }];
  });
  const made = plans.map(({ module, save }): [string, StoredRecord] => [module, save()]);

  for (const [module, name] of Object.entries(RESULT_LINKS)) {
    const record = crm.records.find(module, ids[module]);
    if (record) crm.relations.connect(lead, crm.schema.link('Leads', name), record);
  }
  const contact = crm.records.get('Contacts', ids.Contacts);
  const deal = crm.records.find('Opportunities', ids.Opportunities);
  if (deal) crm.relations.connect(deal, crm.schema.link('Opportunities', 'contacts'), contact);
  if (transfer_activities_action === 'move') moveActivities(call, lead, contact);
  Object.assign(lead, { status: 'Converted', converted: true });
  crm.records.touch(lead);
  return Object.fromEntries(made.map(([module, { id }]) => [module, { id }]));
}

/** The line items of a new deal belong to the same customer. */
function describeLineItems({ revenuelineitems }: Record<string, unknown>, account: object): object {
  const { create } = isObject(revenuelineitems) ? revenuelineitems : {};
  if (!Array.isArray(create)) return {};
  return { revenuelineitems: { create: create.map((item) => ({ ...bodyMembers(item), ...account })) } };
}

function moveActivities({ crm, user }: Call, lead: StoredRecord, contact: StoredRecord): void {
  for (const name of Object.keys(activityModules)) {
    const from = crm.schema.link('Leads', name);
    const to = crm.schema.link('Contacts', name);
    for (const { id } of crm.relations.related(lead, from)) {
      const activity = findRelated({ crm, user, module: 'Leads' }, from, id);
      crm.relations.disconnect(lead, from, activity);
      crm.relations.connect(contact, to, activity);
    }
  }
}
