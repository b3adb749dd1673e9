/*
 * Checks that the module definitions agree with themselves and with each other, because they refer
 * to fields, lists and relationships by plain strings. The helpers collect names and links from a
 * definition. The tests then gather the entries that break a rule and expect that list to be
 * empty, so a failure prints the entries to look for. The definitions are only read.
 */
import { expect, it } from 'vitest';
import type { ViewField } from '../../src/framework/metadata/metadata-types.ts';
import { membersOf } from '../../src/framework/utils/members.ts';
import { lists } from '../data/index.ts';
import type { ModuleDefinition } from '../module-definition.ts';
import { modules, relationships } from './index.ts';

const moduleNamed = (name: string) => modules.find((module) => module.name === name);

const panelFields = ({ views }: ModuleDefinition) =>
  Object.values(views).flatMap((view) => (view.panels ?? []).flatMap((panel) => panel.fields));

const namesOf = (fields: (string | ViewField)[]): unknown[] =>
  fields.flatMap((field) => {
    if (typeof field === 'string') return field;
    // A fieldset counts as its parts, at any depth, and its own name is dropped: the column
    // discount of a quote's line items gives discount_amount and discount_select, while Products
    // has no field called discount.
    return field.fields ? namesOf(field.fields) : field.name;
  });

/** All names that a module uses for its own fields. */
function fieldNamesInUse(module: ModuleDefinition): unknown[] {
  const { basic, default: initial } = module.filters ?? {};
  // The populate_list is read only on relate fields, where its values are names in this module. On
  // a link, such as quotes in Opportunities, they belong to the other module, and
  // billing_account_id would be reported here.
  const referred = Object.values(module.fields).flatMap(({ type, ...field }) => [
    ...[field.id_name, field.type_name, field.related_fields, field.links].flat(),
    ...(type === 'relate' ? [field.link, ...Object.values(membersOf(field.populate_list))] : []),
  ]);
  return [
    ...namesOf(panelFields(module)),
    ...Object.values(module.views).map((view) => view.orderBy?.field),
    ...module.subpanels,
    ...[basic?.meta?.quicksearch_field].flat(2),
    ...Object.keys(membersOf(initial?.meta?.fields)).filter((name) => !name.startsWith('$')),
    ...referred,
  ].filter((name) => name !== undefined);
}

const linksOf = (module: ModuleDefinition) =>
  Object.values(module.fields).filter(({ type }) => type === 'link');

it('views, subpanels, filters and fields only refer to existing fields of their module', () => {
  // Object.hasOwn ignores inherited members, so a name like constructor doesn't pass as a field.
  const unknown = modules.flatMap((module) =>
    fieldNamesInUse(module)
      .filter((name) => !Object.hasOwn(module.fields, String(name)))
      .map((name) => `${module.name} ${name}`),
  );
  expect(unknown).toEqual([]);
});

it('every label in a view has a text', () => {
  const labels = modules.flatMap((module) =>
    panelFields(module).flatMap((field) => {
      const label = typeof field === 'string' ? undefined : field.label;
      return label && !module.labels?.[label] ? `${module.name} ${label}` : [];
    }),
  );
  expect(labels).toEqual([]);
});

it('every list of a field exists, with the same keys in both languages', () => {
  // The options of an action button hold its buttons, not the name of a list.
  const named = modules.flatMap(({ fields }) =>
    Object.values(fields).flatMap(({ type, options }) => (type === 'actionbutton' ? [] : (options ?? []))),
  );
  expect(named.filter((name) => !lists[String(name)])).toEqual([]);
  // Arrays of keys are compared, so the order must match as well.
  for (const list of Object.values(lists)) expect(Object.keys(list.de_DE)).toEqual(Object.keys(list.en_us));
});

it('every relationship is stored in a field, and has links on both sides', () => {
  const broken = relationships.filter(({ name, relationship_type, lhs_module, rhs_module, rhs_key = '' }) => {
    // The Set reads a module that is related to itself only once. Otherwise the two links of
    // purchase_parts in Purchases would count as four.
    const sides = [...new Set([lhs_module, rhs_module])].flatMap((side) => moduleNamed(side) ?? []);
    const targets = sides.flatMap(linksOf).flatMap((link) => (link.relationship === name ? link.module : []));
    // Two equals, such as deputies, show each other in the same field.
    const isMutual = relationship_type === 'one-to-one' && lhs_module === rhs_module && targets.length === 1;
    // Each link gives the module it leads to, so the two sides of quote_products give Products and
    // Quotes. Sorting makes it irrelevant which side was read first, and a missing or additional
    // link makes the texts differ.
    const isLinked = isMutual || String(targets.sort()) === String([lhs_module, rhs_module].sort());
    return !isLinked || !moduleNamed(rhs_module)?.fields[rhs_key];
  });
  expect(broken).toEqual([]);

  const names = relationships.map(({ name }) => name);
  // The other direction: a link must not name a relationship that isn't declared.
  expect(modules.flatMap(linksOf).filter((link) => !names.includes(String(link.relationship)))).toEqual([]);
});
