import { randomUUID } from 'node:crypto';
import { escape as escapeMarkup } from 'lodash-es';
import { demand } from '../crm/access.ts';
import { presenterOf } from '../crm/record-answer.ts';
import { selectRecords } from '../crm/record-list.ts';
import { makeRecord } from '../crm/record-save.ts';
import type { StoredRecord } from '../crm/record-store.ts';
import { ContentAnswer } from '../http/answer.ts';
import { ApiError } from '../http/api-error.ts';
import { bodyMembers } from '../http/api-request.ts';
import { writePdf } from '../http/pdf.ts';
import type { Query } from '../http/query-string.ts';
import type { Call, OpenCall } from './call.ts';
import { answerFile } from './files.ts';
import { findRecord, listRecords } from './records.ts';

const MODULE = 'DocuSignEnvelopes';

/** Lin has no account at the service. */
export function checkAccount({ user }: Call) {
  return user.id !== 'user-lin' && { connected: true };
}

export function readSettings() {
  return { recipientSelection: 'show' };
}

/** The contacts of a record, who are the possible signers. */
export function listRecipients({ crm, user, request }: Call) {
  const { module, id } = request.query;
  const record = crm.records.get(String(module), id);
  demand(user, 'view', record._module, record);
  const link = crm.schema.module(record._module).links.get('contacts');
  const scope = { crm, user, module: 'Contacts' };
  const people = link ? selectRecords(scope, crm.relations.related(record, link), {}) : [];
  return {
    recipients: people.map(presenterOf(scope)),
    nextOffset: -1,
    totalNumberOfRecipients: people.length,
  };
}

/** Puts documents into an envelope, or reopens a draft. The client continues at the returned address. */
export function sendEnvelope(call: Call) {
  const { crm, user, request } = call;
  const { returnUrlParams, draftEnvelopeId, documents } = bodyMembers(request.body);
  if (draftEnvelopeId) {
    const draft = [...crm.records.all(MODULE)].find(({ envelope_id }) => envelope_id === draftEnvelopeId);
    if (!draft) throw new ApiError('not_found', 'There is no such draft');
    const { status_there: status } = draft;
    if (!status) return { url: addressOf(call, draft) };
    const message = `Envelope status in DocuSign is now ${status}`;
    return { status: 'error', message, envelopeStatus: status, envelopeId: draftEnvelopeId };
  }
  const { parentRecord, parentId } = bodyMembers(returnUrlParams);
  const ids = Array.isArray(documents) ? documents : [];
  const files = ids.map((id) =>
    findRecord({ ...call, names: { ...call.names, module: 'Documents', id: String(id) } }),
  );
  if (files.length === 0) throw new ApiError('missing_parameter', 'There is nothing to sign');
  const parent = parentRecord === 'Home' ? {} : { parent_type: parentRecord, parent_id: parentId };
  const name = files.map((file) => file.name).join(', ');
  const envelope = makeRecord({ crm, user, module: MODULE }, { name, ...parent });
  Object.assign(envelope, { status: 'created', envelope_id: randomUUID() });
  return { url: addressOf(call, envelope) };
}

/** The number of envelopes in each status. */
export function countEnvelopes(call: Call) {
  const { recordModule, recordId } = bodyMembers(call.request.body);
  const { crm, user } = call;
  const filter = [whereParent(recordModule, recordId)];
  const envelopes = selectRecords({ crm, user, module: MODULE }, crm.records.all(MODULE), { filter });
  const counts: Record<string, number> = { all: envelopes.length };
  for (const { status } of envelopes) counts[String(status)] = (counts[String(status)] ?? 0) + 1;
  return counts;
}

export function listEnvelopes(call: Call) {
  const { recordModule, record, status, ...query } = call.request.query;
  const conditions: Query = { ...whereParent(recordModule, record), ...(status && { status }) };
  const filter = [...[query.filter ?? []].flat(), conditions];
  return listRecords({
    ...call,
    names: { ...call.names, module: MODULE },
    request: { ...call.request, query: { ...query, filter } },
  });
}

function whereParent(module: unknown, id: unknown): Record<string, string> {
  return module && module !== 'Home' && id ? { parent_type: String(module), parent_id: String(id) } : {};
}

/** Updates the status of an envelope from the service. */
export function updateEnvelope(call: Call) {
  const envelope = findEnvelope(call);
  if (envelope.status_there) Object.assign(envelope, { status: envelope.status_there, status_there: '' });
  call.crm.records.touch(envelope);
  return { status: envelope.status };
}

export function resendEnvelope(call: Call) {
  return { status: findEnvelope(call).status };
}

export function removeEnvelope(call: Call) {
  const envelope = findEnvelope(call);
  demand(call.user, 'delete', MODULE, envelope);
  call.crm.records.remove(envelope);
  return { status: 'success' };
}

/** Adds the signed document to the company's documents. */
export function fetchSignedDocument(call: Call) {
  const { crm, user } = call;
  const envelope = findEnvelope(call);
  if (envelope.status !== 'completed') return { status: 'error', message: 'Not everybody has signed yet' };
  const name = `${envelope.name}, signed`;
  const document = makeRecord({ crm, user, module: 'Documents' }, { name });
  crm.files.attach(document, 'filename', 'file', writeSigned(envelope));
  envelope.completed_document_id = document.id;
  crm.records.touch(envelope);
  return { status: 'success' };
}

export function prepareDownload(call: Call) {
  return { fileUid: findEnvelope(call).id };
}

export function downloadEnvelope(call: Call) {
  const { korvelEnvelopeId: id } = call.request.query;
  return answerFile(
    writeSigned(findRecord({ ...call, names: { ...call.names, module: MODULE, id: String(id) } })),
    true,
  );
}

function writeSigned({ name, status }: StoredRecord) {
  const content = writePdf(String(name), [`Status: ${status}`]);
  return { name: `${name}.pdf`, type: 'application/pdf', content };
}

/** Clients identify an envelope by its record or by its number at the service. */
function findEnvelope({ crm, user, request }: Call): StoredRecord {
  const { id, envelopeId, korvelEnvelopeId } = bodyMembers(request.body);
  const wanted = [id, envelopeId, korvelEnvelopeId].filter(Boolean);
  const envelope = [...crm.records.all(MODULE)].find(
    (record) => wanted.includes(record.id) || wanted.includes(record.envelope_id),
  );
  if (!envelope) throw new ApiError('not_found', 'There is no such envelope');
  demand(user, 'view', MODULE, envelope);
  return envelope;
}

function addressOf({ request }: Call, { envelope_id }: StoredRecord): string {
  return `http://${request.headers.host}/rest/v10/signing/${envelope_id}?DocuEnvelope=${envelope_id}`;
}

/** The service's page for sending and signing an envelope. Anyone who knows its number may open it. */
export function showSigningPage({ crm, names, request }: OpenCall) {
  const envelope = [...crm.records.all(MODULE)].find(({ envelope_id }) => envelope_id === names.id);
  if (!envelope) throw new ApiError('not_found', 'There is no such envelope');
  if (request.method === 'POST') {
    envelope.status = 'completed';
    crm.records.touch(envelope);
  }
  const isSigned = envelope.status === 'completed';
  const action = isSigned ? '<p>Signed. You can go back to the app.</p>' : '<button>Sign and finish</button>';
  const page = `<!doctype html><meta name="viewport" content="width=device-width"><title>Sign</title>
<body style="font: 18px sans-serif; margin: 2rem"><h1>${escapeMarkup(String(envelope.name))}</h1>
<form method="post" enctype="multipart/form-data"><input type="hidden" name="sign" value="1">${action}</form>`;
  return new ContentAnswer(page, { 'content-type': 'text/html; charset=utf-8' });
}
