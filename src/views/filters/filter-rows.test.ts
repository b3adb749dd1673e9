import { expect, test } from 'vitest';
import type { FilterClause } from '../../framework/records/filter-clause';
import { buildFilter, type FilterRow, readRows } from './filter-rows';

const fields = {
  name: { name: 'name', type: 'name' },
  employees: { name: 'employees', type: 'int' },
  phone: { name: 'phone', type: 'phone', dbFields: ['phone_office', 'phone_mobile'] },
  amount: { name: 'amount', type: 'currency' },
  date_entered: { name: 'date_entered', type: 'datetime' },
  account_name: { name: 'account_name', type: 'relate', id_name: 'account_id' },
  parent_name: { name: 'parent_name', type: 'parent', id_name: 'parent_id', type_name: 'parent_type' },
  tag: { name: 'tag', type: 'tag' },
  $distance: { name: '$distance', type: 'maps-distance' },
  $favorite: { name: '$favorite', predefined_filter: true },
};

const NEAR_ZIP = { radius: 10, countries: 'Portugal', zipCode: '1100', unitType: 'km' };

test.each<[row: FilterRow, clause: FilterClause]>([
  [{ field_name: 'name', field_operator: '$starts', field_value: 'Har' }, { name: { $starts: 'Har' } }],
  [{ field_name: 'name', field_operator: '$empty' }, { name: { $empty: '' } }],
  [
    { field_name: 'employees', field_operator: '$between', __start_: 5, __end_: '' },
    { employees: { $between: [5, ''] } },
  ],
  [
    { field_name: 'phone', field_operator: '$starts', field_value: '+351' },
    { $or: [{ phone_office: { $starts: '+351' } }, { phone_mobile: { $starts: '+351' } }] },
  ],
  [
    { field_name: 'amount', field_operator: '$gt', field_value: '1000', currency_id: 'eur' },
    { $and: [{ currency_id: 'eur' }, { amount: { $gt: '1000' } }] },
  ],
  [{ field_name: 'amount', field_operator: '$not_empty' }, { amount: { $not_empty: '' } }],
  [
    { field_name: 'date_entered', field_operator: 'last_7_days' },
    { date_entered: { $dateRange: 'last_7_days' } },
  ],
  [
    { field_name: 'date_entered', field_operator: 'tp_last_n_days', tp_n_days: 12 },
    { date_entered: { tp_last_n_days: 12 } },
  ],
  [
    { field_name: 'account_name', field_operator: '$in', field_value: [{ id: 'a1' }, { id: 'a2' }] },
    { account_id: { $in: ['a1', 'a2'] } },
  ],
  [
    { field_name: 'parent_name', parent_id: 'a1', parent_type: 'Accounts' },
    { $and: [{ parent_id: 'a1' }, { parent_type: 'Accounts' }] },
  ],
  [{ field_name: 'tag', field_operator: '$in', field_value: [{ name: 'VIP' }] }, { tag: { $in: ['VIP'] } }],
  [{ field_name: '$favorite' }, { $favorite: '' }],
  [
    { field_name: '$distance', field_operator: '$in_radius_from_zip', ...NEAR_ZIP },
    { $distance: { $in_radius_from_zip: NEAR_ZIP } },
  ],
])('converts %j to %j and back', (row, clause) => {
  const { filter_definition, filter_template } = buildFilter([row], fields);
  expect([filter_definition, filter_template]).toEqual([[clause], [clause]]);
  expect(readRows([clause], fields)).toEqual([row]);
});

test('keeps incomplete rows for the editor, and drops rows without a field', () => {
  const begun = [
    { field_name: 'name', field_operator: '_empty' },
    { field_name: 'phone', field_operator: '_empty' },
  ];
  const { filter_definition, filter_template = [] } = buildFilter(
    [...begun, { field_name: '_empty' }],
    fields,
  );
  expect(filter_definition).toEqual([]);
  expect(readRows(filter_template, fields)).toEqual(begun);
  expect(readRows([{ name: { undefined: 'x' } }], fields)).toEqual([{ field_name: 'name' }]);
});

test('an empty amount has no currency, also if a stored filter names one', () => {
  const stored: FilterClause = { $and: [{ currency_id: 'eur' }, { amount: { $empty: '' } }] };
  const { filter_definition } = buildFilter(readRows([stored], fields), fields);
  expect(filter_definition).toEqual([{ amount: { $empty: '' } }]);
});

// Conditions from the web client, from the server's own filters, or with a field that was removed later.
test.each<FilterClause>([
  { name: 'Acme' },
  { gone: { $in: ['a'] } },
  { name: { $ends: 'Ltd' } },
  { employees: { $gte: 5, $lte: 50 } },
  { name: { $starts: 'A' }, employees: { $gt: 5 } },
  { $or: [{ name: { $starts: 'A' } }, { employees: { $gt: 5 } }] },
  { $or: [{ phone_office: { $starts: '1' } }, { phone_mobile: { $starts: '2' } }] },
  { $and: [{ name: { $starts: 'A' } }, { employees: { $gt: 5 } }] },
  { $and: [{ currency_id: 'eur' }, { amount: { $gt: 1 } }, { employees: { $gt: 5 } }] },
  { $following: '' },
  { $tracker: '-7 DAY' },
  { $favorite: '_this' },
])('leaves %j unchanged', (clause) => {
  const operators = {
    name: { $starts: '' },
    int: { $gt: '' },
    phone: { $starts: '' },
    currency: { $gt: '' },
  };
  const rows = readRows([clause], fields, operators);
  expect(rows).toMatchObject([{ fixed_clause: clause }]);
  expect(buildFilter(rows, fields)).toMatchObject({ filter_definition: [clause], filter_template: [clause] });
});

test('says when a filter needs the position of the device', () => {
  const near = { field_name: '$distance', field_operator: '$in_radius_from_coords', radius: 5 };
  expect(buildFilter([near], fields)).toMatchObject({
    requiresCurrentLocation: true,
    filter_definition: [{ $distance: { $in_radius_from_coords: { radius: 5, unitType: '' } } }],
  });
});
