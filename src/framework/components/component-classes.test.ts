import { expect, test } from 'vitest';
import { type ClassLookup, type ComponentClass, findClass } from './component-classes';

/** Stands in for a component, since the class lookup never looks inside. */
class Fake {
  title(): string {
    return 'plain';
  }
}

const ACCOUNTS = { module: 'Accounts', platform: 'mobile' };
const MEMBERS = { title: () => 'declared' };

function find(names: string[], lookup: ClassLookup = ACCOUNTS) {
  const classes = new Map<string, ComponentClass>();
  for (const name of names) classes.set(name, create(name));
  return findClass({ kind: 'View', classes, fallback: create('TarvoView') }, 'record-list', lookup);
}

function create(name: string): ComponentClass {
  const named = class extends Fake {};
  Object.defineProperty(named, 'name', { value: name });
  return named as unknown as ComponentClass;
}

test.each<[winner: string, others: string[]]>([
  ['MobileAccountsCustomRecordListView', ['MobileAccountsRecordListView', 'MobileCustomRecordListView']],
  ['MobileAccountsRecordListView', ['MobileCustomRecordListView', 'MobileRecordListView']],
  ['MobileCustomRecordListView', ['MobileRecordListView', 'BaseCustomRecordListView']],
  ['MobileRecordListView', ['BaseCustomRecordListView', 'BaseRecordListView']],
  ['BaseCustomRecordListView', ['BaseRecordListView', 'RecordListView']],
  ['BaseRecordListView', ['RecordListView', 'BaseBaseView']],
  ['RecordListView', ['BaseBaseView']],
  ['BaseBaseView', ['MobileContactsRecordListView']],
])('%s goes before %j', (winner, others) => {
  expect(find([...others, winner]).name).toBe(winner);
});

test("uses the app's base class for all other names", () => {
  expect(find([]).name).toBe('TarvoView');
});

test.each<[string, string[], ClassLookup, string]>([
  ['declares the class of an extension', [], { controller: MEMBERS }, 'declared'],
  ['keeps an existing class', ['MobileAccountsRecordListView'], { controller: MEMBERS }, 'plain'],
  [
    'replaces an existing class on request',
    ['MobileAccountsRecordListView'],
    { controller: MEMBERS, overwrite: true },
    'declared',
  ],
])('%s', (_what, names, lookup, title) => {
  const { prototype } = find(names, { ...ACCOUNTS, ...lookup });
  expect(Reflect.apply(Reflect.get(prototype, 'title'), prototype, [])).toBe(title);
});
