import { beforeEach, expect, test } from 'vitest';
import { createTestStorage, type TestStorage } from '../storage/test-storage';
import { FakeDataGenerator } from './fake-data-generator';

let storage: TestStorage['storage'];
let generator: FakeDataGenerator;

beforeEach(async () => {
  ({ storage } = await createTestStorage());
  generator = new FakeDataGenerator(storage);
});

test('invented records look like those of the server, and none of them waits to be sent', async () => {
  await generator.generateRecords({ Contacts: 3, Teams: 2 });
  const [contact] = await storage.records.list('Contacts', {});
  expect(contact).toMatchObject({
    name: `${contact?.first_name} ${contact?.last_name}`,
    email: [{ email_address: expect.stringMatching(/^email_\d@/), primary_address: true }],
    phone_work: expect.stringMatching(/^\(\d{3}\) \d{3}-\d{4}$/),
    _client_date_modified: contact?.date_modified,
  });
  expect((await storage.space.getStats(['Contacts', 'Teams'])).count).toEqual({ Contacts: 3, Teams: 2 });
  expect((await storage.log.countTransactions()).totalTransactions).toBe(0);
});

test.each([
  { link: 'opportunities', counts: [2, 2, 0] },
  { link: 'contacts', counts: [2, 2, 2] },
])('three records get five $link as far as the relationship allows', async ({ link, counts }) => {
  const [relationship] = generator.availableRelationships.filter(
    (each) => each.link === link && each.isShared === (link === 'contacts'),
  );
  if (!relationship) throw new Error(`There is no link ${link}`);
  const { parentModule, childModule } = relationship;
  await generator.generateRecords({ [parentModule]: 3, [childModule]: 5 });
  await generator.generateRelationship(relationship, { childAmount: 2 });
  const parents = await storage.records.list(parentModule, { order_by: 'date_modified:desc' });
  const lists = parents.map(({ id }) => storage.records.listRelated({ module: parentModule, id, link }, {}));
  expect((await Promise.all(lists)).map((records) => records.length).sort()).toEqual(counts.sort());
});
