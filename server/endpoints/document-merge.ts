import { nameOf } from '../crm/field-readers.ts';
import { makeRecord } from '../crm/record-save.ts';
import type { StoredRecord } from '../crm/record-store.ts';
import { letter } from '../data/records/letter.ts';
import { ApiError } from '../http/api-error.ts';
import { bodyMembers, isObject } from '../http/api-request.ts';
import { writePdf } from '../http/pdf.ts';
import type { Call } from './call.ts';
import { findRecord } from './records.ts';

/**
 * Creates a document from a template for one or several records, and an entry with the result. Only letters keep the
 * format of their template; everything else becomes a PDF.
 */
export function mergeDocument(call: Call) {
  const { crm, user } = call;
  const { mergeType, templateId, recordId, recordModule, selectedRecords } = bodyMembers(call.request.body);
  const template = findRecord({
    ...call,
    names: { ...call.names, module: 'DocumentTemplates', id: String(templateId) },
  });
  const wanted = (Array.isArray(selectedRecords) ? selectedRecords : [{ id: recordId }]).filter(isObject);
  const records = wanted.map(({ id }) =>
    findRecord({ ...call, names: { ...call.names, module: String(recordModule), id: String(id) } }),
  );
  const [first] = records;
  if (!first) throw new ApiError('missing_parameter', 'The records are not named');

  const name = `${template.name} for ${nameOf(crm, first)}`;
  const lines = records.map((record) => `To ${nameOf(crm, record)}`);
  const file =
    mergeType === 'merge'
      ? letter(name, lines)
      : { name: `${name}.pdf`, type: 'application/pdf', content: writePdf(name, lines) };
  const save = (module: string, values: Record<string, unknown>): StoredRecord =>
    makeRecord({ crm, user, module }, { name, ...values });
  const document = save('Documents', {});
  crm.files.attach(document, 'filename', 'file', { ...file, content: Buffer.from(file.content) });
  const merge = save('DocumentMerges', {
    parent_type: first._module,
    parent_id: first.id,
    template_id: template.id,
  });
  Object.assign(merge, { status: 'success', generated_document_id: document.id });
  crm.records.touch(merge);
  return { id: merge.id };
}
