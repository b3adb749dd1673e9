import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { mailRecord } from './contact-actions';
import { convertToEmailParticipants, extractRecordEmailAddress, sendEmailAction } from './email-participants';
import { setUpActions } from './test-actions';

const entry = (email_address: string, flags = {}) => ({
  email_address,
  email_address_id: `id-${email_address}`,
  ...flags,
});

/** As servers send them: flags in different formats, and the primary address at any position. */
const email = [
  entry('second'),
  entry('primary', { primary_address: '1', opt_out: true }),
  entry(''),
  entry('wrong', { invalid_email: '1' }),
  entry('last', { invalid_email: '0' }),
];

beforeEach(() => {
  setUpActions();
  Object.assign(app.deviceServices, { sendEmail: vi.fn() });
});

test.each([
  [-1, 'second last'],
  [0, 'primary'],
  [3, 'last'],
  [9, 'second last'],
])('finds the addresses at the index %s: %s', (index, addresses) => {
  const found = [extractRecordEmailAddress({ email }, index) ?? []].flat();
  expect(found.map((item) => item.email).join(' ')).toBe(addresses);
});

test('accepts a single address as text', () => {
  expect(extractRecordEmailAddress({ email: 'a', email_address_id: '1' }, 5)).toEqual({
    emailId: '1',
    email: 'a',
  });
  expect(extractRecordEmailAddress({ email: [] })).toBeUndefined();
});

test('lets the user choose among the valid addresses of a record', async () => {
  const contact = app.data.createBean('Contacts', { id: 'c1', email });
  vi.mocked(app.dialogs.showActionSheet).mockResolvedValue(1);
  await mailRecord({}, contact);
  expect(vi.mocked(app.dialogs.showActionSheet).mock.calls[0]?.[0]).toEqual(['second', 'last']);
  expect(app.deviceServices.sendEmail).toHaveBeenCalledWith(['last']);
  await mailRecord({}, contact.set({ email: [entry('only')] }));
  expect(app.deviceServices.sendEmail).toHaveBeenLastCalledWith(['only']);
});

test('passes the addresses of all recipients to the mail app of the phone, or none', () => {
  const ann = { email: [entry('ann'), entry('ann-first', { primary_address: true })] };
  const recipients = { to_collection: [ann, { email }], cc_collection: [{ email: 'bo' }] };
  sendEmailAction(undefined, { recipients });
  expect(app.deviceServices.sendEmail).toHaveBeenLastCalledWith(['ann-first', 'second', 'bo']);
  sendEmailAction(undefined, { recipients, use_primary: false });
  expect(app.deviceServices.sendEmail).toHaveBeenLastCalledWith(['ann-first', 'ann', 'second', 'last', 'bo']);
  sendEmailAction();
  expect(app.deviceServices.sendEmail).toHaveBeenLastCalledWith([]);
});

test('several people with the same address get an e-mail once, in the app and in the mail app of the phone', () => {
  const people = ['Ann', 'Bo'].map((name) => {
    return { _module: 'Contacts', id: name, name, email: [entry(name === 'Ann' ? 'mill' : 'MILL')] };
  });
  const participants = convertToEmailParticipants(people, 'to');
  expect(participants.map((each) => each.get('parent_name'))).toEqual(['Ann']);
  sendEmailAction(undefined, { recipients: { to_collection: people } });
  expect(app.deviceServices.sendEmail).toHaveBeenLastCalledWith(['mill']);
});

test('does not start an e-mail without a connection', () => {
  Object.assign(app, { network: { type: 'none' } });
  sendEmailAction(app.data.createBean('Contacts', { email }), { emailIndex: 0 });
  expect(app.alert.show).toHaveBeenCalledWith('send_email_warning', expect.anything());
  expect(app.deviceServices.sendEmail).not.toHaveBeenCalled();
});

test('opens its own e-mail screen if the user prefers it', () => {
  app.settingsStore.setSetting({ store: 'settings', name: 'emailClient', value: 'korvel' });
  const contact = app.data.createBean('Contacts', { id: 'c1', full_name: 'Ann', email });
  sendEmailAction(contact, { emailIndex: 3 });
  const [address, target] = vi.mocked(app.controller.navigate).mock.lastCall ?? [];
  expect(address).toBe('#Emails/create');
  expect(target?.data).toMatchObject({
    recipients: {
      to_collection: [
        { _module: 'Contacts', id: 'c1', name: 'Ann', email: 'last', email_address_id: 'id-last' },
      ],
    },
    sourceModel: { module: 'Contacts', attributes: { parent_id: 'c1', parent_name: 'Ann' } },
  });
});

test('adds recipients to an e-mail with their records and first valid addresses', () => {
  const contact = { _module: 'Contacts', id: 'c1', name: 'Ann', email };
  const address = { _module: 'EmailAddresses', id: 'e1', email_address: 'a', opt_out: true, name: 'a' };
  const known = { _module: 'EmailParticipants', id: 'p1', parent_id: 'c2', email_address: 'b', _link: 'cc' };
  const nobody = { _module: 'Contacts', id: 'c3', email: [] };
  // Such as the sender of an archived e-mail whose address has been deleted.
  const unreachable = { _module: 'EmailParticipants', parent_id: 'c4', parent_name: 'Cy', email_address: '' };
  const people = [contact, address, known, nobody, unreachable];
  const participants = convertToEmailParticipants(people, 'to');
  expect(participants.map(({ attributes }) => attributes)).toEqual([
    {
      parent: { _acl: {}, _erased_fields: [], type: 'Contacts', id: 'c1', name: 'Ann' },
      parent_type: 'Contacts',
      parent_id: 'c1',
      parent_name: 'Ann',
      email: 'second',
      email_address: 'second',
      email_address_id: 'id-second',
      _link: 'to',
    },
    { email_address: 'a', email_address_id: 'e1', opt_out: true, _link: 'to' },
    { parent_id: 'c2', email_address: 'b', _link: 'to' },
  ]);
});
