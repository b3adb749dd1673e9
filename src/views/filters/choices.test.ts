import { map } from 'lodash-es';
import { beforeEach, describe, expect, test } from 'vitest';
import { app } from '../../framework/app';
import { fillPlaceholders } from '../../framework/language/fill-placeholders';
import { setUpApp } from '../../framework/records/test-app';
import { utils } from '../../framework/utils/for-extensions';
import { chooseFilter } from './choose-filter';
import { getListOrder } from './list-order';
import { getCompatibleFilters, getMetadataFilters } from './ready-filters';
import { getDefaultFilterName } from './saved-filter';

const texts: Record<string, string> = {
  LBL_LISTVIEW_FILTER_ALL: 'All {{{module}}}',
  LBL_ASSIGNED_TO_ME: 'My {{{module}}}',
  LBL_RECORDS: 'Records',
};

beforeEach(() => {
  setUpApp();
  const get = (key: string, _module?: string, names = {}) => fillPlaceholders(texts[key] ?? key, names);
  Object.assign(app, { lang: { get, getModuleName: (module: string) => module }, utils });
});

const named = (...names: string[]) => names.map((name, index) => ({ id: String(index), name }));

test.each([
  [['a', 'all_records', 'b'], ['b', 'a'], 'b'],
  [['a', 'all_records', 'b'], ['gone', 'a'], 'a'],
  [['a', 'all_records', 'b'], ['gone', undefined], 'all_records'],
  [['a', 'b'], [undefined], 'a'],
  [[], ['a'], undefined],
])('with the filters %j and the preferences %j, selects %s', (ids, wishes, chosen) => {
  const filters = ids.map((id) => ({ id, name: id }));
  expect(chooseFilter(filters, wishes)?.id).toBe(chosen);
});

test.each([
  [[], 'My filter'],
  [['Big', 'My filter'], 'My filter 1'],
  [['My filter', 'My filter 3', 'My filter x'], 'My filter 4'],
])('after %j, names a new filter %s', (names, name) => {
  expect(getDefaultFilterName(named(...names), 'My filter')).toBe(name);
});

describe('the default filters', () => {
  const ALL = { id: 'all_records', name: 'LBL_LISTVIEW_FILTER_ALL', filter_definition: [], editable: false };
  const MINE = { id: 'assigned_to_me', name: 'LBL_ASSIGNED_TO_ME', filter_definition: { $owner: '' } };
  const template = (...filter_definition: object[]) => ({
    id: 'by_account',
    name: 'By account',
    is_template: true,
    filter_definition,
  });

  function describeFilters(module: string, groups: object, members: object = {}): void {
    Object.assign(app.metadata.getModules(), { [module]: { fields: {}, filters: groups, ...members } });
    Object.assign(app.metadata, { getField: () => app.metadata.getModules()[module]?.fields ?? {} });
  }

  test('start with the basic ones and leave out those that the module can’t support', () => {
    const own = { meta: { filters: [{ id: 'open', name: 'Open' }, MINE], default_filter: 'open' } };
    const groups = { default: own, basic: { meta: { filters: [ALL, { id: 'favorites', name: 'x' }] } } };
    describeFilters('Cases', groups, { fields: { assigned_user_id: {} } });
    const { filters, defaultId } = getMetadataFilters('Cases');
    expect(filters.map(({ name }) => name)).toEqual(['All Cases', 'Open', 'My Cases']);
    expect(filters.at(-1)?.filter_definition).toEqual([{ $owner: '' }]);
    expect(defaultId).toBe('open');
  });

  test.each([
    [{ account_id: '' }, { account_id: { $in: ['a1'] } }],
    [{ account_id: { $in: [] } }, { account_id: { $in: ['a1'] } }],
    [{ account_id: { $in: ['a9'] } }, { account_id: { $in: ['a9'] } }],
    [{ status: { $not_equals: '' } }, { status: { $not_equals: 'Won' } }],
    [{ employees: 0 }, { employees: 0 }],
  ])('complete the condition %j of a record picker as %j', (gap, filled) => {
    describeFilters('Cases', { basic: { meta: { filters: [ALL, template(gap)] } } });
    const initial = {
      initial_filter: 'by_account',
      initial_filter_label: 'Of Harbour Bakery',
      filter_populate: { status: 'Won', employees: 5 },
      filter_relate: { id: 'account_id' },
    };
    const relatedModel = app.data.createBean('Accounts', { id: 'a1' });
    const { filters, defaultId } = getMetadataFilters('Cases', { ...initial, relatedModel });
    expect([defaultId, filters[1]?.name, filters[1]?.filter_definition]).toEqual([
      'by_account',
      'Of Harbour Bakery',
      [filled],
    ]);
    // The account is unknown, so this filter doesn't exist.
    expect(getMetadataFilters('Cases', initial)).toMatchObject({ filters: [{ id: 'all_records' }] });
  });

  test('include all those without metadata in a search, and only the supported ones in other lists', () => {
    describeFilters('Teams', {});
    expect(getCompatibleFilters('Teams').map(({ name }) => name)).toEqual(['All Teams']);
    expect(getCompatibleFilters('Search').map(({ name, params }) => [name, params])).toEqual([
      ['All Records', undefined],
      ['LBL_FAVORITES_FILTER', { favorites: true }],
      ['My Records', { my_items: true }],
    ]);
  });
});

describe('the order of a list', () => {
  const fields = Object.fromEntries(
    ['name', 'date_start', 'date_modified', 'status', 'notes'].map((name) => [name, { name, vname: name }]),
  );
  const remembered = { field: 'status', direction: 'asc' } as const;

  test.each([
    ['the one that the user selected last', 'Cases', { remembered }, { field: 'name' }, 'status:asc'],
    [
      'the default of the view if the remembered field was removed',
      'Cases',
      { remembered: { field: 'x' } },
      { field: 'name' },
      'name:desc',
    ],
    ['the default of the module', 'Meetings', {}, undefined, 'date_start:asc'],
    ['the last change first', 'Cases', {}, undefined, 'date_modified:desc'],
    ['the first sortable field', 'Cases', { defaultField: 'x' }, undefined, 'status:desc'],
  ])('is %s', (_reason, module, settings, orderBy, expected) => {
    const panels = [
      { fields: ['status', { name: 'name', label: 'A name' }, { name: 'notes', sortable: false }] },
    ];
    const views = { list: { meta: { panels, orderBy } } };
    Object.assign(app.metadata.getModules(), { [module]: { fields, views } });
    const { order, fields: offered } = getListOrder({ module, ...settings });
    expect(`${order?.field}:${order?.direction}`).toBe(expected);
    expect(offered.map(({ label }) => label)).toContain('A name');
    expect(offered.map(({ name }) => name)).not.toContain('notes');
  });

  test.each(['Meetings', 'Emails'])('of %s does not use a date that the user may not see', (module) => {
    const isOpen: typeof app.acl.hasAccess = (_action, _module, options) =>
      !['date_start', 'date_sent'].includes(options?.field ?? '');
    Object.assign(app, { acl: { hasAccess: isOpen } });
    const views = { list: { meta: { panels: [{ fields: ['name'] }], orderBy: { field: 'date_start' } } } };
    const sent = { date_sent: { name: 'date_sent' } };
    Object.assign(app.metadata.getModules(), { [module]: { fields: { ...fields, ...sent }, views } });
    const { order, fields: offered } = getListOrder({ module });
    expect([order?.field, map(offered, 'name').sort()]).toEqual(['date_modified', ['date_modified', 'name']]);
  });

  test('is not set without a field to sort by', () => {
    expect(getListOrder({ module: 'Search' })).toEqual({ fields: [], order: undefined });
  });
});
