import { expect, test } from 'vitest';
import { ServerAnswers } from '../../app/field-rules/server-answers';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { duplicateRecord } from '../actions/dynamic-forms';
import appointments from '../appointments';
import { create, startWithServer, waitForForm } from './test-server-form';

const day = '2027-03-01';
const guest = { id: 'contact-1' };

/** The record in whose list the user copies the original. */
interface Parent {
  module: string;
  link: string;
  idField: string;
  values: Attributes;
}

const deal: Parent = {
  module: 'Opportunities',
  link: 'revenuelineitems',
  idField: 'opportunity_id',
  values: { name: 'Bakery', account_id: 'account-1', currency_id: 'gbp', sales_stage: 'Negotiation' },
};
const company: Parent = {
  module: 'Accounts',
  link: 'contacts',
  idField: 'account_id',
  values: { name: 'Bakery', billing_address_street: 'Quay 1' },
};

test.each<[what: string, module: string, values: Attributes, more: Attributes, parent?: Parent]>([
  [
    'the guests of a meeting',
    'Meetings',
    { name: 'Tasting', date_start: `${day}T09:00:00Z`, date_end: `${day}T10:00:00Z` },
    { contacts: { add: [guest] } },
  ],
  [
    'what the form of a purchase does not show',
    'Purchases',
    { name: 'Ovens', account_id: 'account-1', assigned_user_id: 'user-lin', tag: [{ name: 'Spring' }] },
    {},
  ],
  [
    'the price and stage of a line item, not those of its deal',
    'RevenueLineItems',
    {
      name: 'Oven',
      likely_case: 860,
      currency_id: '-99',
      sales_stage: 'Proposal',
      date_closed: '2027-01-31',
    },
    {},
    deal,
  ],
  [
    'the address of a contact, not that of the company',
    'Contacts',
    { last_name: 'Lee', primary_address_street: 'Mill Lane 2' },
    {},
    company,
  ],
])('a copy has %s', async (_what, module, values, more, parent) => {
  await startWithServer('copies', appointments);
  const parentId = parent && (await create(parent.module, { ...parent.values, date_closed: day }));
  const own = parent ? { ...values, [parent.idField]: parentId } : values;
  const id = await create(module, { ...own, ...more });
  app.controller.navigate(
    parent ? `${parent.module}/${parentId}/link/${parent.link}/${id}` : `${module}/${id}`,
  );
  await expect.poll(() => app.controller.layoutManager.getRecordLayout()?.model?.id).toBe(id);
  // Like on the screen, the record is loaded with a few fields only.
  duplicateRecord({}, app.data.createBean(module, { id }).setOption({ fields: ['name'] }));
  const { record } = await waitForForm();
  await ServerAnswers.whenComplete([record]);
  expect(record.getSnapshot()).toMatchObject(own);
  if (more.contacts) expect(record.getRecords('invitees')?.map((each) => each.id)).toContain(guest.id);
});
