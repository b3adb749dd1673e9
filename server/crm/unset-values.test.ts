import { expect, it } from 'vitest';
import { lists } from '../data/index.ts';
import type { ModuleDefinition, SampleField } from '../module-definition.ts';
import { modules } from '../modules/index.ts';
import { startServer } from '../test-client.ts';

function requiredValue(name: string, { type, options, id_name, module }: SampleField): [string, unknown] {
  if (type === 'relate') return [String(id_name), `only-${module}`];
  if (type === 'currency') return [name, 5];
  if (type.startsWith('date')) return [name, '2024-05-01T10:00:00Z'];
  return [name, typeof options === 'string' ? Object.keys(lists[options]?.en_us ?? {})[0] : 'Ann'];
}

const sparseRecord = ({ name: module, fields }: ModuleDefinition) => {
  const required = Object.entries(fields).filter(([, field]) => field.required);
  const values = required.map(([name, field]) => requiredValue(name, field));
  return { id: `only-${module}`, created_by: 'user-max', ...Object.fromEntries(values) };
};

it('a client can send back everything that it got, also for fields that nobody has set', async () => {
  const records = Object.fromEntries(modules.map((module) => [module.name, [sparseRecord(module)]]));
  const server = await startServer({ data: { records, links: {} } });
  const max = await server.signIn('max');
  const answers = await Promise.all(
    modules.map(async ({ name }) => {
      const line = `${name}/only-${name}`;
      const { body } = await max.send(`GET ${line}`);
      const answer = await max.send(`PUT ${line}`, { body });
      return { name, status: answer.status, error: answer.body.error_message };
    }),
  );
  const { body: contact } = await max.send('GET Contacts/only-Contacts');
  await server.close();
  expect(contact).toMatchObject({ do_not_call: false, languages: [], preferred_channel: '', birthdate: '' });
  expect(answers.filter(({ status }) => status !== 200)).toEqual([]);
});
