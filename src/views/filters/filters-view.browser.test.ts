import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { ActiveComponents } from '../../app/screens/active-components';
import { SettingsStore } from '../../app/stores/settings-store';
import { createBucket } from '../../app/stores/test-bucket';
import { app } from '../../framework/app';
import { lastRequest, requests } from '../../framework/records/test-app';
import { registerTemplates } from '../../ui/template-inventory';
import { setUpApp } from '../../ui/test-app';
import { getStoredFilters, storeFilters } from './filter-store';
import type { FiltersOptions } from './filters-options';
import { FiltersView } from './filters-view';
import { MapsFiltersView } from './maps-filters-view';
import type { SavedFilter } from './saved-filter';

const OPEN = { status: { $not_equals: 'Closed' } };
const BIG: SavedFilter = {
  id: 'big',
  name: 'Big',
  custom: true,
  filter_definition: [{ employees: { $gt: 99 } }],
};
const APPLIED: SavedFilter = { id: '0', name: 'Applied', custom: true, local: true };

const onFilter = vi.fn();
const onSort = vi.fn();
let bar: FiltersView;

type OpenOptions = Omit<FiltersOptions, 'name'> & { name?: typeof FiltersView };

function open({ name = FiltersView, ...options }: OpenOptions = {}): FiltersView {
  bar?.dispose();
  bar = app.view.createView({ module: 'Accounts', ...options, name });
  bar.on({ 'filter:changed': onFilter.mockReset(), 'sort:changed': onSort.mockReset() });
  document.querySelector('#content')?.append(bar.el);
  bar.render();
  bar.bindGlobalEvents();
  return bar;
}

beforeEach(() => {
  setUpApp();
  registerTemplates(app.template);
  Object.assign(app, {
    activeComponents: new ActiveComponents(),
    config: { ...app.config, fetchLimit: { filters: 100 } },
    network: { type: 'wifi' },
    settingsStore: new SettingsStore(),
    supportedFeatures: { filters: true },
    tarvo: { ...app.tarvo, stores: { filters: createBucket() } },
  });
  Object.assign(app.lang, { getModuleName: (module: string) => module });
  Object.assign(app.metadata.getModule('Accounts') ?? {}, {
    filters: {
      basic: {
        meta: {
          filters: [
            { id: 'all_records', name: 'All' },
            { id: 'open', name: 'Open', filter_definition: [OPEN] },
          ],
        },
      },
    },
    views: { list: { meta: { panels: [{ fields: ['name', 'status'] }] } } },
  });
  const getField = ({ module, name }: { module: string; name?: string }) => {
    const fields = app.metadata.getModule(module, 'fields') ?? {};
    return name ? fields[name] : fields;
  };
  Object.assign(app.metadata, { getField });
  document.body.innerHTML = '<div id="content"></div><div id="actionsheet-overlay" class="hide"></div>';
  open();
});
afterEach(() => bar.dispose());

const getButton = (text: string) => {
  const button = [...document.querySelectorAll('button')].find(
    (each) => each.textContent.trim().startsWith(text) || each.ariaLabel === text,
  );
  if (!button) throw new Error(`There is no button "${text}".`);
  return button;
};
const press = (text: string) => getButton(text).click();
const getMenu = () => [...document.querySelectorAll('.item > span')].map(({ textContent }) => textContent);

describe('the filter', () => {
  test('can be selected from the menu with the keyboard, and is remembered', async () => {
    getButton('All').focus();
    await userEvent.keyboard('{Enter}');
    expect(document.activeElement?.textContent).toBe('All');
    await userEvent.keyboard('{Tab}{Enter}');
    expect(onFilter.mock.calls).toEqual([[{ filter: [OPEN], order_by: 'date_modified:desc' }]]);
    expect(document.activeElement?.textContent?.trim()).toBe('Open');
    expect(document.querySelector('dialog')).toBeNull();
    expect(open().getActiveFilter()?.id).toBe('open');
    expect(open({ subType: 'selector' }).getActiveFilter()?.id).toBe('all_records');
    expect(open({ initOptions: { isStatePersistent: false } }).getActiveFilter()?.id).toBe('all_records');
  });

  test.each([
    ['another one', 'big', 'Big', 1],
    ['the active one', 'all_records', 'All', 0],
  ])('disappears when it was only applied and %s is selected', (_which, id, name, loads) => {
    storeFilters('Accounts', [APPLIED, BIG]);
    open();
    press('All');
    expect(getMenu()).toEqual(['AppliedLBL_FILTER_TEMPORARY', 'Big', 'All', 'Open']);
    document.querySelector<HTMLElement>(`.item[value=${id}]`)?.click();
    expect(getStoredFilters('Accounts')).toEqual([BIG]);
    expect(onFilter).toHaveBeenCalledTimes(loads);
    press(name);
    expect(getMenu()).toEqual(['Big', 'All', 'Open']);
  });

  test('returns to the previous one when the list could not be loaded', () => {
    press('All');
    press('Open');
    bar.resetToPreviousFilter();
    expect([bar.getActiveFilter()?.id, onFilter.mock.calls.length]).toEqual(['all_records', 1]);
  });

  test('for records nearby is one of those made for it, or the usual distance', () => {
    const near: SavedFilter = { id: 'near', name: 'Near', custom: true, view: 'maps-filters' };
    storeFilters('Accounts', [BIG, near]);
    Object.assign(app.metadata, { getConfig: () => ({ maps: { unitType: 'km' } }) });
    Object.assign(app.config, { korvelMaps: { defaultMapRadius: 250 } });
    open({ name: MapsFiltersView });
    expect(bar.filters.map(({ name }) => name)).toEqual(['Near', 'Accounts 250 LBL_MAPS_UNIT_KILOMETERS']);
    expect(bar.getPreparedState()).toEqual({ order_by: 'maps_distance:asc' });
  });

  test('is only displayed when the screen sets it', () => {
    const given = { id: 'segment', name: 'Food', active: true, params: { status: 'sent' } };
    open({ initOptions: { predefinedFilters: [given], isInactive: true, isStatePersistent: false } });
    press('Food');
    expect(document.querySelector('dialog')).toBeNull();
    expect(bar.getPreparedState()).toMatchObject({ status: 'sent' });
  });
});

describe('the user’s filters on the server', () => {
  const answer = (filter: object) => lastRequest().answer({ records: [{ ...BIG, ...filter }] });

  /** The menu appears before the request is sent. */
  async function openMenu(button: string): Promise<void> {
    const { length } = requests;
    press(button);
    await expect.poll(() => requests.length).toBe(length + 1);
  }

  test('load while the menu is open, and reset the list when the selected one was changed or deleted', async () => {
    storeFilters('Accounts', [BIG]);
    open();
    await openMenu('All');
    expect(lastRequest()).toMatchObject({
      line: 'read Filters',
      params: { filter: [{ module_name: 'Accounts' }] },
    });
    answer({ name: 'Bigger' });
    await expect.poll(getMenu).toEqual(['Bigger', 'All', 'Open']);
    press('Bigger');
    onFilter.mockReset();
    await openMenu('Bigger');
    answer({ filter_definition: [OPEN] });
    await expect.poll(() => onFilter.mock.calls).toEqual([[expect.objectContaining({ filter: [OPEN] })]]);

    await userEvent.keyboard('{Escape}');
    await openMenu('Big');
    lastRequest().answer({ records: [] });
    await expect.poll(() => onFilter.mock.lastCall).toEqual([{ order_by: 'date_modified:desc' }]);
  });

  test('can be loaded again after an error, and stop loading when the menu closes', async () => {
    await openMenu('All');
    lastRequest().fail(500);
    const isSaid = () => document.querySelector('.filters-fetching-error:not(.hide)') !== null;
    await expect.poll(isSaid).toBe(true);
    await openMenu('LBL_TRY_AGAIN');
    expect(isSaid()).toBe(false);
    await userEvent.keyboard('{Escape}');
    expect(lastRequest().aborted).toBe(true);
    await openMenu('All');
    bar.dispose();
    expect([lastRequest().aborted, document.querySelector('dialog')]).toEqual([true, null]);
  });

  test('are selected right after saving, and deselected after deleting', () => {
    storeFilters('Accounts', [BIG]);
    app.events.trigger('app:filters:changed', 'big');
    expect([bar.getActiveFilter()?.id, onFilter.mock.calls.length]).toEqual(['big', 1]);
    storeFilters('Accounts', []);
    app.events.trigger('app:filters:changed');
    expect([bar.getActiveFilter()?.id, onFilter.mock.calls.length]).toEqual(['all_records', 2]);
  });

  test('are not loaded where the screen does not need them', () => {
    open({ shouldFetchFilters: false });
    press('All');
    expect([requests.length, document.querySelector('.filters-preloader:not(.hide)')]).toEqual([0, null]);
  });
});

test('keeps the filter during a search, and forgets changes made while searching all modules', () => {
  open({ module: 'Search' });
  const getActive = () => bar.getActiveFilter()?.id;
  expect(getActive()).toBe('recently_viewed');
  bar.toggleSearchMode(true);
  expect(getActive()).toBe('all_records');
  press('LBL_LISTVIEW_FILTER_ALL');
  press('LBL_FAVORITES_FILTER');
  bar.toggleSearchMode(false, 'Har');
  expect([getActive(), onFilter.mock.calls.length]).toEqual(['recently_viewed', 1]);
  bar.toggleSearchMode(true);
  bar.toggleSearchMode(false);
  expect(onFilter.mock.lastCall).toEqual([expect.objectContaining({ recents: true })]);
});

test('changes the sort order and remembers it, unless that is switched off', () => {
  press('date_modified');
  press('name');
  press('LBL_MOBILE_DESCENDING');
  expect(onSort.mock.calls).toEqual([[{ order_by: 'name:desc' }], [{ order_by: 'name:asc' }]]);
  expect(open().getPreparedState()).toEqual({ order_by: 'name:asc' });
  bar.setSortingEnabled(false);
  press('LBL_MOBILE_ASCENDING');
  expect(onSort).not.toHaveBeenCalled();
  expect(open({ isSortEnabled: false }).getPreparedState()).toEqual({});
});

function provideEditor(): void {
  app.componentRegistry.registerComponent({ baseType: 'filter-edit', cmp: FiltersView });
  app.controller.loadScreen = vi.fn();
  Object.assign(app.controller, { layoutManager: { getOpenings: () => [] } });
  Object.assign(app.navigation.history, { getData: () => undefined });
}

test('lets users create filters if an editor is available', async () => {
  press('All');
  expect(document.querySelector('.filter-create')).toBeNull();
  provideEditor();
  open();
  press('All');
  press('LBL_FILTER_CREATE_NEW');
  await expect
    .poll(() => app.controller.loadScreen)
    .toHaveBeenCalledWith(
      expect.objectContaining({
        isDynamic: true,
        data: expect.objectContaining({ module: 'Accounts', filter: { name: 'LBL_FILTER_MY_FILTER' } }),
      }),
    );
});

test('opens the editor of a filter that the list can not use, until the user has corrected it', async () => {
  provideEditor();
  storeFilters('Accounts', [BIG]);
  open();
  const choose = (name: string) => {
    press(bar.getActiveFilter()?.name ?? '');
    press(name);
  };
  choose('Big');
  bar.giveUpFilter();
  choose('Big');
  const data = expect.objectContaining({ filter: BIG });
  await expect.poll(() => app.controller.loadScreen).toHaveBeenCalledWith(expect.objectContaining({ data }));
  expect(bar.getActiveFilter()?.name).toBe('All');
  await bar.onFiltersChanged();
  choose('Big');
  expect(bar.getActiveFilter()?.name).toBe('Big');
});
