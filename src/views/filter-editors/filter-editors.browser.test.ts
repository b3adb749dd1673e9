import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import { Context } from '../../framework/records/context';
import type { FilterClause } from '../../framework/records/filter-clause';
import { startScreens } from '../../test-screens';
import { enterArea } from '../../ui/areas/area-loader';
import { type FilterEditorName, openFilterEditor } from '../filters/filter-screens';
import { getStoredFilters } from '../filters/filter-store';
import type { SavedFilter } from '../filters/saved-filter';
import filterEditors from '.';
import { loadRelatedNames } from './related-names';
import { RuntimeFiltersView } from './runtime-filters-view';

let network: FakeNetwork;
const onChange = vi.fn();

beforeEach(() => {
  network = startScreens();
  enterArea(filterEditors);
  app.off('app:filters:changed').on('app:filters:changed', onChange.mockReset());
});

function open(
  name: FilterEditorName,
  filter: Partial<SavedFilter> = { name: 'My filter' },
  module = 'Accounts',
) {
  const getDefaultFilterName = (base = 'My filter') => ({ name: base });
  return openFilterEditor(name, { filter, module, getDefaultFilterName }, new Context({ module }).prepare());
}

const choose = (label: string, option: string) => page.getByLabelText(label).selectOptions(option);
const press = (name: string) => page.getByRole('button', { name, exact: true }).click();

test('saves a condition from the web client unchanged, even if the editor can only display it', async () => {
  const filter_definition: FilterClause[] = [
    { name: 'Acme' },
    { $or: [{ industry: { $in: ['Food'] } }, { $following: '' }] },
    { assigned_user_id: { $in: ['u1', 'gone'] } },
  ];
  await open('filter-edit', { id: 'f1', name: 'Desk', custom: true, filter_definition });
  await network.answer('Users', { records: [{ id: 'u1', full_name: 'Sally Bronsen' }], next_offset: -1 });
  await expect.element(page.getByText('Name: Acme')).toBeVisible();
  await expect.element(page.getByText('Industry is any of Food or following')).toBeVisible();
  await expect.element(page.getByText('Sally Bronsen')).toBeVisible();
  await press('Add a condition');
  await page.getByLabelText('Field').last().selectOptions('My favorites');
  await press('Save');
  const request = await network.next('Filters/f1');
  const filter_template = [...filter_definition, { $favorite: '' }];
  expect(JSON.parse(String(request.body))).toMatchObject({
    filter_definition: filter_template,
    filter_template,
  });
});

test('saves what the user has entered as a new filter', async () => {
  app.controller.navigate('Accounts');
  await open('filter-edit');
  await page.getByLabelText('Save filter').click();
  await page.getByLabelText('Filter name').fill('Bakers');
  await choose('Field', 'Name');
  await choose('Operator', 'is');
  await page.getByLabelText('Value').fill('Acme');
  await press('Add a condition');
  await page.getByLabelText('Field').last().selectOptions('Assigned to');
  await page.getByLabelText('Operator').last().selectOptions('is any of');
  await press('Add: Value');
  await network.answer('Users', { records: [{ id: 'u1', full_name: 'Sally Bronsen' }], next_offset: -1 });
  await page.getByRole('button', { name: /Sally/ }).click();
  await press('Done');
  await press('Save');
  const [saved] = getStoredFilters('Accounts');
  const filter_definition = [{ name: { $equals: 'Acme' } }, { assigned_user_id: { $in: ['u1'] } }];
  expect(saved).toMatchObject({ name: 'Bakers', filter_definition });
});

test('a filter is stored once, even if the answer was lost', async () => {
  app.controller.navigate('Accounts');
  await open('filter-edit');
  await page.getByLabelText('Save filter').click();
  await page.getByLabelText('Save to Desktop App').click();
  await press('Save');
  const lost = await network.next('Filters');
  await lost.fail('error');
  await expect.element(page.getByRole('button', { name: 'Save', exact: true })).toBeEnabled();
  network.sent.length = 0;
  await press('Save');
  const readId = ({ body }: { body?: unknown }) => JSON.parse(String(body)).id;
  expect(readId(await network.next('Filters'))).toBe(readId(lost));
});

test('keeps the name of a record that the user selects while that of the former one is loading', async () => {
  const row = app.data.createBean('Filters', { parent_type: 'Accounts', parent_id: 'a1' });
  loadRelatedNames(row);
  row.set({ parent_id: 'a2', parent_name: 'Mill' });
  await network.answer('Accounts', { records: [{ id: 'a1', name: 'Forge' }], next_offset: -1 });
  expect(row.get('parent_name')).toBe('Mill');
});

test('keeps the changes of another device, and asks if both devices have changed the same', async () => {
  const refuse = (name: string, company: string, date_modified: string) => {
    const conditions = [{ name: company }];
    const record = {
      id: 'f1',
      name,
      date_modified,
      filter_definition: conditions,
      filter_template: conditions,
    };
    return network.answer('Filters/f1', { error: 'edit_conflict', record }, 409);
  };
  const getRequest = async () => {
    const { headers, body } = await network.next('Filters/f1');
    return [headers['X-TIMESTAMP'], JSON.parse(String(body))];
  };
  const renamed = { id: 'f1', name: 'Office' };
  app.controller.navigate('Accounts');
  const filter = { id: 'f1', name: 'Desk', date_modified: '1', filter_definition: [{ name: 'Acme' }] };
  await open('filter-edit', filter);
  await page.getByLabelText('Filter name').fill('Office');
  await press('Save');
  expect(await getRequest()).toEqual(['1', { ...renamed, module_name: 'Accounts' }]);
  await refuse('Desk', 'Mill', '2');
  expect(await getRequest()).toEqual(['2', { ...renamed, module_name: 'Accounts' }]);
  await refuse('Table', 'Forge', '3');
  await press('Merge');
  const advice = page.getByText('Your changes are merged, but not saved yet.');
  await expect.element(advice).toBeVisible();
  await expect.element(page.getByText('Name: Forge')).toBeVisible();
  await expect.element(page.getByLabelText('Filter name')).toHaveValue('Office');
  await press('Save');
  expect(await getRequest()).toEqual(['3', { ...renamed, module_name: 'Accounts' }]);
  await network.answer('Filters/f1', { ...renamed, date_modified: '4' });
  const conditions = [{ name: 'Forge' }];
  await expect
    .poll(() => getStoredFilters('Accounts'))
    .toMatchObject([{ ...renamed, date_modified: '4', filter_definition: conditions }]);
  await expect.element(advice).not.toBeInTheDocument();
});

test('keeps the editor open until the server has answered, and when it rejects the filter', async () => {
  app.controller.navigate('Accounts');
  await open('filter-edit', { id: 'f1', name: 'Desk', custom: true });
  const name = page.getByLabelText('Filter name');
  await name.fill('Office');
  await press('Save');
  await network.next('Filters/f1');
  app.controller.goBack();
  await network.answer('Filters/f1', {}, 500);
  await expect.element(page.getByText(/Internal error/)).toBeVisible();
  await expect.element(name).toHaveValue('Office');
  app.controller.goBack();
  await expect.element(name).not.toBeInTheDocument();
});

test("resets the condition when the field or operator changes, and uses the user's currency for an amount", async () => {
  app.user.setPreference('currency_id', 'gbp');
  await open('filter-edit', undefined, 'Opportunities');
  await choose('Field', 'Amount');
  await choose('Operator', 'is more than');
  await page.getByLabelText('Value').fill('1000');
  await choose('Operator', 'is less than');
  await expect.element(page.getByLabelText('Value')).toHaveValue('');
  await page.getByLabelText('Value').fill('50');
  await press('Apply');
  await expect.poll(() => onChange).toHaveBeenCalledWith('0');
  const clause = { $and: [{ currency_id: 'gbp' }, { amount: { $lt: '50' } }] };
  expect(getStoredFilters('Opportunities')).toMatchObject([{ id: '0', filter_definition: [clause] }]);
});

test('looks as far for records nearby as the map does, unless the user chooses another distance', async () => {
  await open('filter-edit');
  await choose('Field', 'Distance');
  await choose('Operator', 'Nearby');
  await expect.element(page.getByLabelText('Radius')).toHaveValue('250');
});

test('says which amounts of a range are not numbers, and saves the filter when they are corrected', async () => {
  await open('filter-edit', undefined, 'Opportunities');
  await choose('Field', 'Amount');
  await choose('Operator', 'is between');
  const [from, to] = [page.getByLabelText('Value').first(), page.getByLabelText('Value').last()];
  await from.fill('1e3');
  await to.fill('5k');
  await press('Add a condition');
  await expect.element(from).toHaveValue('1e3');
  await press('Apply');
  await expect.element(page.getByText('Record is invalid')).toBeVisible();
  await expect.element(from).toBeInvalid();
  await expect.element(to).toBeInvalid();
  expect(getStoredFilters('Opportunities')).toEqual([]);
  await from.fill('1000');
  await to.fill('5000');
  await press('Apply');
  await expect.poll(() => onChange).toHaveBeenCalledWith('0');
});

test('limits a search to modules and facets, and names the filter after them until it is saved', async () => {
  const params = { available_modules: ['Accounts', 'Contacts'], favorites: true, my_items: true };
  await open('global-search-filter-edit-view', { id: '0', local: true, name: '', params }, 'Search');
  await press('Apply');
  const name = 'My filter by Accounts, Contacts';
  await expect.poll(() => getStoredFilters('Search')).toMatchObject([{ id: '0', name, params }]);
  expect(onChange).toHaveBeenCalledWith('0');
});

test('searches for records nearby by kind and distance, in the selected unit', async () => {
  const params = { module: 'Contacts', filterBy: '$owner', unitType: 'miles', radius: '7' };
  await open('maps-filter-edit-view', { id: 'm1', local: true, name: 'Near', params });
  await expect.element(page.getByLabelText('Within')).toHaveDisplayValue('250 Miles');
  await choose('Measure in', 'Kilometers');
  await choose('Within', '100 Kilometers');
  await page.getByLabelText('Filter name').fill('');
  await press('Save');
  await expect.element(page.getByText('Record is invalid')).toBeVisible();
  expect(getStoredFilters('Accounts')).toEqual([]);
  await page.getByLabelText('Save filter').click();
  await press('Apply');
  const near = { ...params, unitType: 'km', radius: '100' };
  const applied = {
    id: '0',
    view: 'maps-filters',
    name: 'My filter by Contacts 100 Kilometers',
    params: near,
  };
  await expect.poll(() => getStoredFilters('Accounts')).toMatchObject([applied]);
});

test("loads the options of a report's condition that only the server knows", async () => {
  const view = RuntimeFiltersView;
  const onApply = vi.fn();
  const field = { name: 'rating', type: 'enum', vname: 'LBL_RATING' };
  const conditions = [{ label: 'Rating', module: 'Accounts', field, operator: 'is' }];
  const operators = { enum: { is: 'is' } };
  app.controller.loadScreen({ view, isDynamic: true, data: { conditions, operators, onApply } });
  await network.answer('Accounts/enum/rating', { a: 'Good', b: 'Bad' });
  await choose('Value', 'Bad');
  await press('Apply');
  expect(onApply).toHaveBeenCalledWith([{ operator: 'is', value: 'b' }]);
});

test("applies a report's condition while the user is still in its input, but not without a number", async () => {
  const onApply = vi.fn();
  const field = { name: 'employees', type: 'int', vname: 'LBL_EMPLOYEES' };
  const conditions = [{ label: 'Employees', module: 'Accounts', field, operator: 'is' }];
  const operators = { int: { is: 'is' } };
  const data = { conditions, operators, onApply };
  app.controller.loadScreen({ view: RuntimeFiltersView, isDynamic: true, data });
  const value = page.getByLabelText('Value');
  await userEvent.type(value, 'many');
  await press('Apply');
  await expect.element(value).toBeInvalid();
  await userEvent.fill(value, '50');
  await press('Apply');
  await expect.poll(() => onApply.mock.calls).toEqual([[[{ operator: 'is', value: '50' }]]]);
});

test("leaves a report's condition alone whose field was removed", async () => {
  const onApply = vi.fn();
  const conditions = [
    { label: 'rank_c', module: 'Accounts', field: { name: 'rank_c' }, operator: '$in', value: ['A', 'B'] },
    { label: 'Name', module: 'Accounts', field: { name: 'name', type: 'name' }, operator: 'is' },
  ];
  const data = { conditions, operators: { name: { is: 'is' } }, onApply };
  app.controller.loadScreen({ view: RuntimeFiltersView, isDynamic: true, data });
  await userEvent.type(page.getByLabelText('Value'), 'Bakery');
  await press('Apply');
  expect(onApply.mock.calls).toEqual([
    [
      [
        { operator: '$in', value: ['A', 'B'] },
        { operator: 'is', value: 'Bakery' },
      ],
    ],
  ]);
});
