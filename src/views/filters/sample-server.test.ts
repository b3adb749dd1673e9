import { afterAll, beforeAll, expect, test } from 'vitest';
import { startServer, type TestClient, type TestServer } from '../../../server/test-client.ts';
import type { FieldDefinitions, Metadata } from '../../framework/metadata/metadata-types';
import { fieldTypeMap } from './filter-operators';
import { buildFilter, type FilterRow } from './filter-rows';

let server: TestServer;
let client: TestClient;

beforeAll(async () => {
  server = await startServer();
  client = await server.signIn('max');
});
afterAll(() => server.close());

/** A value for each field type that doesn't take text. */
const VALUES: Record<string, unknown> = {
  bool: '1',
  currency: 100,
  date: '2026-01-31',
  decimal: 1.5,
  float: 1.5,
  int: 7,
  relate: [{ id: 'x' }],
  tag: [{ name: 'VIP' }],
  teamset: [{ id: 'x' }],
};

/** Creates a row for every operator that the server offers for the field. */
function buildRows(metadata: Metadata, field_name: string, type = ''): FilterRow[] {
  const operators = metadata.modules?.Filters?.filters?.operators?.meta?.[type] ?? { '': '' };
  const kind = { ...fieldTypeMap }[type as keyof typeof fieldTypeMap] ?? type;
  const value = VALUES[kind] ?? 'x';
  const attributes = {
    field_value: value,
    __start_: value,
    __end_: value,
    currency_id: '-99',
    parent_id: 'x',
    parent_type: 'Accounts',
    radius: 5,
    countries: 'Portugal',
    zipCode: '1100-085',
    unitType: 'km',
  };
  return Object.keys(operators).map((field_operator) => ({ field_name, field_operator, ...attributes }));
}

test('accepts every condition that users can build from its metadata', async () => {
  const { body: metadata }: { body: Metadata } = await client.send('GET metadata');
  const refused: unknown[] = [];
  let count = 0;
  for (const [module, { fields = {}, filters }] of Object.entries(metadata.modules ?? {})) {
    const offered = Object.entries((filters?.default?.meta?.fields ?? {}) as FieldDefinitions);
    for (const [name, entry] of offered) {
      const field = { ...fields[name], ...entry, name };
      const rows = buildRows(metadata, name, field.type);
      const { filter_definition = [] } = buildFilter(rows, { [name]: field });
      count += filter_definition.length;
      // With $or, the server evaluates every single condition.
      const query = { max_num: 1, filter: [{ $or: filter_definition }] };
      const { status, body } = await client.send(`GET ${module}`, { query });
      if (status !== 200) refused.push([module, name, body]);
    }
  }
  expect(refused).toEqual([]);
  expect(count).toBeGreaterThan(500);
});
