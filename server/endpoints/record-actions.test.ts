/*
 * Checks actions that reach beyond the record they are sent to, such as converting a lead, merging
 * a document, approving a process step or escalating a case. The tests send requests as sally and
 * then mostly read the other records involved, to see that the effect arrived there. The server
 * starts once and is reset before each test, because several tests change the same seeded case,
 * door.
 */
import { afterAll, beforeAll, beforeEach, expect, it, onTestFinished } from 'vitest';
import { documents } from '../modules/documents.ts';
import { startServer, type TestClient, type TestServer } from '../test-client.ts';

/**
 * Shared by both inbox entries below, which wait for approval of the same case and differ in who
 * may act on them.
 */
const process = {
  cas_korvel_module: 'Cases',
  cas_korvel_object_id: 'door',
  cas_flow_status: 'FORM',
  waits_for: 'approve',
};

const solved = '2024-05-01T10:00:00Z';

/**
 * The angle brackets in the account's name show whether a template escapes what it inserts.
 */
const data = {
  records: {
    Accounts: [{ id: 'bakery', name: 'Harbour <Bakery>' }],
    Contacts: [{ id: 'ines', last_name: 'Duarte', email: [{ email_address: 'ines@bakery.example' }] }],
    Leads: [{ id: 'lead', last_name: 'Duarte', status: 'New' }],
    Tasks: [{ id: 'task', name: 'Call back', parent_type: 'Leads', parent_id: 'lead' }],
    Cases: [
      { id: 'door', name: 'Door', status: 'New', account_id: 'bakery', primary_contact_id: 'ines' },
      { id: 'window', name: 'Window', status: 'Closed', account_id: 'bakery', resolved_datetime: solved },
    ],
    EmailTemplates: [
      { id: 'answer', name: 'Answer', subject: 'On $case_name', body_html: '<p>$case_account_name</p>' },
    ],
    DocumentTemplates: [{ id: 'letter', name: 'Letter' }],
    zulo_Inbox: [
      { id: 'open', id2: 'entry', cas_assignment_method: 'selfservice', ...process },
      { id: 'of-max', cas_assignment_method: 'static', assigned_user_id: 'user-max', ...process },
    ],
  },
  links: {},
};

let server: TestServer;
let sally: TestClient;

beforeAll(async () => {
  server = await startServer({ data });
});
beforeEach(async () => {
  await server.control.send('POST reset');
  sally = await server.signIn('sally');
});
afterAll(() => server.close());

it('a lead is converted to a contact of an existing account, with a deal and its activities', async () => {
  // The account is given by its id alone and is reused, while the contact and the opportunity are
  // created from the values here.
  const body = {
    modules: {
      Contacts: { last_name: 'Duarte' },
      Accounts: { id: 'bakery' },
      Opportunities: { name: 'Oven', date_closed: '2027-01-01', revenuelineitems: { create: [] } },
    },
    transfer_activities_action: 'move',
  };
  expect((await sally.send('POST Leads/lead/convert', { body })).status).toBe(200);
  // The lead is converted by now, so the same request is answered as a conflict.
  expect((await sally.send('POST Leads/lead/convert', { body })).status, 'sent again').toBe(409);
  const lead = (await sally.send('GET Leads/lead')).body;
  expect(lead).toMatchObject({
    status: 'Converted',
    converted: true,
    account_id: 'bakery',
    converted_opp_name: 'Oven',
  });
  // The task belonged to the lead. With the action "move" it is now found at the new contact.
  expect(await sally.ids(`GET Contacts/${lead.contact_id}/link/tasks`)).toEqual(['task']);
  expect((await sally.send(`GET Opportunities/${lead.opportunity_id}`)).body.account_id).toBe('bakery');
});

it('a document is created from a template, whatever forms ask for, and its merge links to it', async () => {
  const { tag = {} } = documents.fields;
  // This alters the imported definition itself, so it has to be undone even if an expectation
  // below fails. The callback of onTestFinished runs in that case too.
  Object.assign(tag, { required: true });
  onTestFinished(() => void Object.assign(tag, { required: false }));
  const body = { mergeType: 'convert', templateId: 'letter', recordId: 'bakery', recordModule: 'Accounts' };
  await sally.send('POST DocumentMerge/merge', { body });
  const [merge] = (await sally.send('GET DocumentMerges')).body.records;
  expect(merge).toMatchObject({ status: 'success', template: 'Letter', parent_name: 'Harbour <Bakery>' });
  const { filename } = (await sally.send(`GET Documents/${merge.generated_document_id}/file`)).body;
  expect(filename['content-type']).toBe('application/pdf');
});

it('the formulas and templates of buttons are evaluated for a record', async () => {
  // The results come back as text: the first formula gives 'true', not a boolean.
  const fields = { isNew: { formula: 'equal($status, "New")' }, title: { formula: 'concat("Re: ", $name)' } };
  const expression = { targetFields: fields, targetModule: 'Cases', targetRecordId: 'door' };
  const values = (await sally.send('POST actionButton/evaluateExpression', { body: expression })).body;
  expect(values).toEqual({ isNew: 'true', title: 'Re: Door' });

  // Goes from the case to its contact and takes the address from there.
  const emailToData = { formulaElement: 'related($contacts, "email1")' };
  const email = {
    emailToData,
    targetTemplateId: 'answer',
    targetRecordModule: 'Cases',
    targetRecordId: 'door',
  };
  // In the HTML body, the brackets of the account's name have to arrive as entities, or the
  // browser would read them as a tag.
  expect((await sally.send('POST actionButton/evaluateEmailTemplate', { body: email })).body).toMatchObject({
    emailTo: [{ email_address: 'ines@bakery.example' }],
    subject: 'On Door',
    body: '<p>Harbour &lt;Bakery&gt;</p>',
  });
});

it('a process step is taken over and then approved with changes, only once', async () => {
  const read = async () => (await sally.send('GET zulo_Inbox/case/entry/open')).body.case;
  // The other entry is assigned to another user and is therefore missing from sally's list.
  expect(await sally.ids('GET zulo_Inbox')).toEqual(['open']);
  // A self-service entry offers nothing but the claim until a user takes it. Approving and
  // rejecting come after that.
  expect((await read()).buttons).toMatchObject([{ event: 'case:claim' }]);
  await sally.send('PUT zulo_Inbox/engine_claim', { body: { idFlow: 'open', frm_action: 'Claim' } });
  expect((await read()).buttons).toMatchObject([{ event: 'case:approve' }, { event: 'case:reject' }]);

  const approve = (idFlow: string) =>
    sally.send('PUT zulo_Inbox/engine_route', { body: { idFlow, frm_action: 'Approve', status: 'Closed' } });
  // The awaits run one after another, so the second approval meets a step that is already closed
  // and gets 409. The third is refused with 403, because that entry belongs to another user.
  expect([await approve('open'), await approve('open'), await approve('of-max')]).toMatchObject([
    { status: 200 },
    { status: 409 },
    { status: 403 },
  ]);
  // The status that was sent along with the approval has reached the case.
  expect((await sally.send('GET zulo_Inbox/caseRecord/Cases/door')).body.status).toBe('Closed');
  expect((await read()).flow.cas_flow_status).toBe('CLOSED');
});

it('a record is escalated until its escalation is solved', async () => {
  const isEscalated = async () => (await sally.send('GET Cases/door')).body.is_escalated;
  const body = { name: 'Third call', parent_type: 'Cases', parent_id: 'door' };
  const { id } = (await sally.send('POST Escalations', { body })).body;
  expect(await isEscalated()).toBe(true);
  await sally.send(`PUT Escalations/${id}`, { body: { status: 'Solved' } });
  expect(await isEscalated()).toBe(false);
});

it('a case has the date when it was solved, until it is opened again', async () => {
  const save = async (values: object) =>
    (await sally.send('PUT Cases/window', { body: values })).body.resolved_datetime;
  // A save that leaves the status alone keeps the date, reopening empties it, and closing sets a
  // new one instead of bringing the old one back.
  expect(await save({ name: 'Window, once more' })).toBe(solved);
  expect(await save({ status: 'Assigned' })).toBe('');
  const solvedAgain = await save({ status: 'Closed' });
  expect(Date.parse(solvedAgain)).toBeGreaterThan(Date.parse(solved));
});

it('the answer says which colleagues may see a record', async () => {
  // These parameters go with a list of users, and ask for each of them whether they may see this
  // lead.
  const query = { has_access_module: 'Leads', has_access_record: 'lead' };
  const { records } = (await sally.send('GET Users', { query })).body;
  const access = Object.fromEntries(
    records.map((user: Record<string, unknown>) => [user.id, user.has_access]),
  );
  expect(access).toMatchObject({ 'user-max': true, 'user-kwame': false });
});
