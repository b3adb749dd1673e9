import { randomUUID } from 'node:crypto';
import { demand, may, mayField } from '../crm/access.ts';
import { readerOf } from '../crm/field-readers.ts';
import { ApiError } from '../http/api-error.ts';
import { bodyMembers } from '../http/api-request.ts';
import { type Call, scopeOf } from './call.ts';
import { answerFile } from './files.ts';

/** Writes the selected records to a spreadsheet file, which the client then downloads. */
export function prepareExport(call: Call) {
  const { crm, user, names, request } = call;
  const { module } = scopeOf(call);
  demand(user, 'export', module);
  const { records } = bodyMembers(request.body);
  if (!Array.isArray(records)) throw new ApiError('missing_parameter', 'The records are not named');

  const columns = [...crm.schema.module(module).fields].flatMap(([name, { type }]) => {
    const read = ['link', 'collection'].includes(type) ? undefined : readerOf(crm, user, module, name);
    return read && mayField(user, 'read', module, name) ? [{ name, read }] : [];
  });
  const chosen = records.flatMap((id) => crm.records.find(module, id) ?? []);
  const rows = chosen
    .filter((record) => may(user, 'view', module, record))
    .map((record) =>
      columns.map(({ name, read }) => (mayField(user, 'read', module, name, record) ? read(record) : '')),
    );
  const table = [columns.map(({ name }) => name), ...rows]
    .map((row) => row.map(quote).join(','))
    .join('\r\n');

  const id = randomUUID();
  crm.files.keep(id, { name: `${module}.csv`, type: 'text/csv; charset=utf-8', content: Buffer.from(table) });
  return { id, module_name: names.module };
}

export function downloadExport({ crm, names }: Call) {
  return answerFile(crm.files.kept(names.id), true);
}

function quote(value: unknown): string {
  const text = typeof value === 'object' && value !== null ? JSON.stringify(value) : String(value ?? '');
  return `"${text.replaceAll('"', '""')}"`;
}
