import '../../styles';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { buildEndpointUrl } from '../../framework/api/urls';
import { app } from '../../framework/app';
import { Context } from '../../framework/records/context';
import { lastRequest, requests } from '../../framework/records/test-app';
import { answerPage, makeAccounts, setUpLists } from '../../views/list/test-list';
import { type ReportPart, ReportsRecordsListView } from './reports-records-list-view';

const PART: ReportPart = {
  reportId: 'r/1',
  reportModule: 'Accounts',
  groupFilters: [{ 'self:status': ['New'] }],
  groupFiltersNameDef: { groupName: 'Status: ', groupValue: 'Just met', seriesValue: 'Porto' },
  filterDef: [{ status: 'New' }],
};

let screen: ReportsRecordsListView;

beforeEach(() => {
  setUpLists();
  Object.assign(app.api, { buildURL: buildEndpointUrl.bind(undefined, '') });
  app.config.modules.readonlyModules = [];
  Object.assign(app.metadata.getModules().Accounts ?? {}, { favoritesEnabled: true });
  Object.assign(app.lang, { getModuleName: (module: string) => module });
});
afterEach(() => screen.dispose());

async function open(part: Partial<ReportPart> = {}): Promise<void> {
  const context = new Context({ module: 'Accounts' }).prepare();
  screen = app.view.createView({ name: ReportsRecordsListView, context, initOptions: { ...PART, ...part } });
  document.body.innerHTML = '<div id="content" style="height: 600px; position: relative"></div>';
  document.querySelector('#content')?.append(screen.el);
  screen.render();
  screen.loadData();
  await waitForRequests(1);
}

const waitForRequests = (count: number) => expect.poll(() => requests.length).toBe(count);

/** Path and query of the last request. */
function getAddress(): [path: string, Record<string, string>] {
  const [path = '', query] = decodeURIComponent(lastRequest().line).split('?');
  return [path, Object.fromEntries(new URLSearchParams(query))];
}

test("loads the records behind a part of a report's chart page by page", async () => {
  await open();
  const [path, query] = getAddress();
  expect(path).toBe('read Reports/r/1/records');
  expect(query).toMatchObject({
    'group_filters[0][self:status][]': 'New',
    use_saved_filters: 'false',
    order_by: 'date_modified:desc',
    fields: expect.stringContaining('city'),
  });
  expect(Object.keys(query).join()).not.toMatch(/^filter|skipOfflineRead/);
  answerPage(makeAccounts(20), 20);
  screen.getCurrentList()?.paginateBottom();
  expect(getAddress()).toMatchObject([path, { offset: '19', 'group_filters[0][self:status][]': 'New' }]);
});

test('shows the name of the part, and asks the module when another filter is selected', async () => {
  await open();
  answerPage(makeAccounts(1));
  expect(screen.$('.filter__item-main').text().trim()).toBe('Just met - Porto');
  const { filterBar } = screen;
  filterBar?.setActiveFilter(filterBar.getFilter('favorites'));
  screen.filterChanged();
  await waitForRequests(2);
  expect(lastRequest()).toMatchObject({ line: 'read Accounts', params: { favorites: true } });
});

test('shows the same records for a module without filters', async () => {
  app.config.modules.readonlyModules = ['Accounts'];
  await open({ filterDef: undefined, useSavedFilters: true });
  expect(screen.filterBar).toBeUndefined();
  expect(getAddress()).toMatchObject(['read Reports/r/1/records', { use_saved_filters: 'true' }]);
});

test('opens a record without a link to a parent', async () => {
  await open();
  answerPage(makeAccounts(1));
  screen.$('.list-item').trigger('click');
  const target = { url: 'Accounts/a0', initiator: { name: 'DASHLET_LIST' } };
  expect(app.controller.navigate).toHaveBeenCalledExactlyOnceWith(target);
});
