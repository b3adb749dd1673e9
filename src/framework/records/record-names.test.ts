import { beforeEach, expect, test } from 'vitest';
import { User } from '../access/user';
import { app } from '../app';
import { Bean } from './bean';
import { getRecordName, getRelationshipTitle, isNameErased } from './record-names';

const nameFormat = { s: 'salutation', f: 'first_name', l: 'last_name' };
const modules: Record<string, object> = {
  Contacts: { nameFormat, fields: { name: { name: 'name', type: 'fullname' } } },
  Documents: { nameFormat: [], fields: { name: { name: 'name', type: 'name', len: 12 } } },
};

beforeEach(() => {
  const getModule = (module: string, part: string) => Reflect.get(modules[module] ?? {}, part);
  Object.assign(app, {
    lang: {
      getModString: (_key: string, module: string, parent: string) =>
        module === 'Leads' ? undefined : `Document of ${parent}`,
    },
    metadata: {
      getModule,
      getField: ({ module, name }: { module: string; name: string }) => getModule(module, 'fields')?.[name],
    },
    plugins: { attach() {} },
    user: new User({ preferences: { default_locale_name_format: 'l f' } }),
  });
});

test.each([
  [{ _module: 'Contacts', first_name: 'Mia', last_name: 'Long', name: 'M. Long' }, 'Long Mia'],
  [{ _module: 'Contacts', name: 'Unknown caller' }, 'Unknown caller'],
  [{ _module: 'Contacts', title: 'Owner', _erased_fields: ['last_name'] }, ''],
  [{ _module: 'Documents', document_name: 'Offer', name: 'offer.pdf' }, 'Offer'],
  [{ _module: 'Emails', subject: 'Hello' }, 'Hello'],
  [{ _module: 'Emails' }, ''],
])('the name of %j is "%s"', (attributes, name) => {
  expect(getRecordName(new Bean(attributes))).toBe(name);
});

test.each([
  [['last_name'], '', true],
  [['last_name'], 'Long', false],
  [['phone'], '', false],
  [undefined, '', false],
])(
  'with the fields %j erased and the last name "%s", the name is erased: %s',
  (fields, lastName, isErased) => {
    const record = new Bean({ _module: 'Contacts', last_name: lastName, _erased_fields: fields });
    expect(isNameErased(record)).toBe(isErased);
  },
);

test('the title of a related record is shortened to fit its field', () => {
  expect(getRelationshipTitle('Documents', 'Acme')).toBe('Document ...');
  expect(getRelationshipTitle('Contacts', 'Acme')).toBe('Document of Acme');
  expect(getRelationshipTitle('Leads', 'Acme')).toBe('Acme');
  expect(getRelationshipTitle('Contacts')).toBeUndefined();
});
