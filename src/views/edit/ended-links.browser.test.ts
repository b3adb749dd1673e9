/*
 * Reaches a contact through a company's list, lets a colleague end that relation on the server,
 * and checks what is saved afterwards. The cases in `ENDS` feed two tests, one that edits the
 * contact and one that copies it. The last test creates a task from a contact's own list and
 * checks that another chosen contact is the one stored.
 */
import { beforeEach, expect, test } from 'vitest';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { duplicateRecord } from '../actions/duplicate-record';
import { openForm, read, sendAsColleague, startWithServer, waitForForm } from './test-server-form';

/*
 * A record was opened from the list of another one, which it leaves meanwhile. It stays the same record.
 */

const CONTACT = 'Contacts/contact-1';
const PLACE = 'Accounts/account-1/link/contacts/contact-1';

/**
 * The first item completes the test's title; the others are passed on unchanged as the arguments
 * of `sendAsColleague`.
 */
const ENDS: [what: string, ...request: [method: string, path: string, values: Attributes]][] = [
  ['moves it to another company', 'PUT', CONTACT, { account_id: 'account-2' }],
  ['unlinks it', 'DELETE', PLACE, {}],
  ['deletes the company', 'DELETE', 'Accounts/account-1', {}],
];

beforeEach(() => startWithServer('endedLinks'));

test.each(ENDS)(
  'the form of a contact is saved each time after a colleague %s',
  async (_what, ...request) => {
    // In the first round the relation ends while the form is open; in the second, the form is
    // opened by a path whose relation has already ended. The titles differ so that each save has
    // something new to store.
    for (const title of ['Cook', 'Chef']) {
      const { form, record } = await openForm(`${PLACE}/edit`);
      if (title === 'Cook') await sendAsColleague(...request);
      form.unsaved?.begin();
      record.set({ title });
      expect((await form.save()).result).toBe('saved');
      expect(await read(CONTACT)).toMatchObject({ title });
    }
  },
);

test.each(ENDS)(
  'the copy of a contact goes to the company in whose list it was made, if there still is one, after a colleague %s',
  async (_what, ...request) => {
    app.controller.navigate(PLACE);
    const getRecord = () => app.controller.layoutManager.getRecordLayout()?.model;
    // The contact must be loaded while it is still in the list, so the colleague's request waits
    // for this.
    await expect.poll(() => getRecord()?.dataFetched).toBe(true);
    await sendAsColleague(...request);
    const original = getRecord();
    if (original) duplicateRecord({}, original);
    const { form, record } = await waitForForm();
    expect((await form.save()).result).toBe('saved');
    // Only the deletion of the company has this exact path, so only then is the copy without a
    // company. After a move to `account-2` the copy still belongs to `account-1`.
    const account_id = request[1] === 'Accounts/account-1' ? '' : 'account-1';
    expect(await read(`Contacts/${record.id}`)).toMatchObject({ account_id });
  },
);

test.each([
  ['without a company', ''],
  ['of a company', 'account-1'],
])(
  'a task from the list of a contact %s has the other contact that the user has chosen',
  async (_what, account_id) => {
    await sendAsColleague('PUT', CONTACT, { account_id });
    const { form, record } = await openForm(`${CONTACT}/link/tasks/create`);
    // The company becomes the parent if the contact has one, otherwise the contact itself: an
    // empty `account_id` gives `contact-1`.
    await expect.poll(() => record.get('parent_id')).toBe(account_id || 'contact-1');
    form.unsaved?.begin();
    record.set({ name: 'Order flour', contact_id: 'contact-2' });
    // A second choice must replace the first one as well as the contact whose list it was.
    record.set({ contact_id: 'contact-3' });
    expect((await form.save()).result).toBe('saved');
    const { parent_id } = record.attributes;
    expect(await read(`Tasks/${record.id}`)).toMatchObject({ contact_id: 'contact-3', parent_id });
  },
);
