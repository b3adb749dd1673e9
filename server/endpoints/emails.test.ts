import { afterAll, beforeAll, expect, it } from 'vitest';
import { startServer, type TestClient, type TestServer } from '../test-client.ts';

const data = {
  records: {
    Contacts: [{ id: 'ines', last_name: "D'Or", email: [{ email_address: 'ines@bakery.example' }] }],
    Documents: [{ id: 'plan', name: 'Plan' }],
    UserSignatures: [{ id: 'short', name: 'Short', created_by: 'user-sally' }],
  },
  links: {},
  files: [
    {
      module: 'Documents',
      id: 'plan',
      field: 'filename',
      name: 'plan.txt',
      type: 'text/plain',
      content: 'Oven',
    },
  ],
};

let server: TestServer;
let sally: TestClient;

beforeAll(async () => {
  server = await startServer({ data });
  sally = await server.signIn('sally');
});
afterAll(() => server.close());

it('sending a draft archives it, with its participants and files', async () => {
  const [address] = (await sally.send('GET Contacts/ines')).body.email;
  const body = {
    state: 'Draft',
    to: {
      create: [{ parent_type: 'Contacts', parent_id: 'ines', email_address_id: address.email_address_id }],
    },
    attachments: {
      create: [{ name: 'plan.txt', korvel_document_id: 'plan', file_source: 'DocumentRevisions' }],
    },
  };
  const draft = (await sally.send('POST Emails', { body })).body;
  expect(draft).toMatchObject({ state: 'Draft', from_collection: { records: [] } });

  const send = (outbound_email_id: string) =>
    sally.send(`PUT Emails/${draft.id}`, {
      body: {
        state: 'Ready',
        name: 'Plan for $contact_last_name',
        description_html: '<p>Dear $contact_last_name</p>',
        outbound_email_id,
      },
    });
  expect((await send('mail-max')).status).toBe(422);
  expect((await server.control.send('GET outbox')).body).toEqual([]);
  expect((await send('mail-sally')).body).toMatchObject({
    state: 'Archived',
    date_sent: expect.stringMatching(/^20/),
    description_html: '<p>Dear D&#39;Or</p>',
    from_collection: {
      records: [{ _link: 'from', email_address: 'sally@crm.example', parent_name: 'Sally Brandt' }],
    },
    to_collection: {
      records: [{ _link: 'to', email_address: 'ines@bakery.example', parent_name: "D'Or" }],
    },
    attachments_collection: { records: [{ filename: 'plan.txt', file_size: 4 }] },
  });
  expect((await server.control.send('GET outbox')).body).toEqual([
    { id: draft.id, subject: "Plan for D'Or", recipients: ['ines@bakery.example'], files: ['plan.txt'] },
  ]);
});

it('a forwarded email gets a file of its own, which stays when the original is deleted', async () => {
  const send = async (file: object) =>
    (await sally.send('POST Emails', { body: { attachments: { create: [{ name: 'plan.txt', ...file }] } } }))
      .body.attachments_collection.records[0];
  const original = await send({ korvel_document_id: 'plan', file_source: 'DocumentRevisions' });
  const copy = await send({ upload_id: original.id, file_source: 'Notes' });
  await sally.send(`DELETE Notes/${original.id}`);
  expect(copy.id).not.toBe(original.id);
  expect((await sally.send(`GET Notes/${copy.id}/file`)).body).toMatchObject({
    filename: { name: 'plan.txt' },
  });
});

it('users get the accounts that they can send from, or an error if they have no account', async () => {
  const accounts = async (name: string) =>
    (await server.signIn(name)).send('GET Emails/enum/outbound_email_id');
  expect((await accounts('sally')).body).toMatchObject({ 'mail-sally': 'Sally Brandt <sally@crm.example>' });
  expect((await accounts('kwame')).status).toBe(404);
});

it('only its owner can see a signature', async () => {
  expect(await sally.ids('GET UserSignatures')).toEqual(['short']);
  const max = await server.signIn('max');
  expect(await max.ids('GET UserSignatures')).toEqual([]);
  expect((await max.send('GET UserSignatures/short')).status).toBe(403);
});
