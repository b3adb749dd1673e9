import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import '../../styles';
import { SettingsStore } from '../../app/stores/settings-store';
import { app } from '../../framework/app';
import type { LoadOptions } from '../../framework/components/load-context';
import { TarvoView } from '../tarvo-view';
import { registerTemplates } from '../template-inventory';
import { setUpApp } from '../test-app';
import { SwitchContainerView } from './switch-container-view';

const { TABS, DROPDOWN } = SwitchContainerView.SwitcherTypes;
const NAMES = ['a', 'b', 'c'];

/** The views that were asked to load; "b forced" when the load was forced. */
let loads: string[] = [];

class Page extends TarvoView {
  override template = 'page';
  isLoading = false;

  /** The load of a page named "slow" never finishes. */
  override async loadData({ forceFetch }: LoadOptions = {}): Promise<void> {
    const { viewId, isSlow } = this.options;
    loads.push(forceFetch ? `${viewId} forced` : `${viewId}`);
    this.isLoading = Boolean(isSlow);
    if (isSlow) await new Promise(() => {});
  }

  override abortActiveRequests(): boolean {
    return this.isLoading;
  }
}

function open(options: object = {}, names = NAMES): SwitchContainerView {
  const container = app.view.createView({
    name: SwitchContainerView,
    views: names.map((viewId) => ({ viewId, view: Page, title: `Page ${viewId}`, isSlow: viewId === 'c' })),
    viewSwitcher: TABS,
    ...options,
  });
  document.body.replaceChildren(container.el);
  container.render();
  container.onAfterShow();
  return container;
}

function getShown(): string {
  const pages = [...document.querySelectorAll<HTMLElement>('.tabs__container > *')];
  return pages
    .filter((page) => page.offsetParent)
    .map((page) => page.textContent)
    .join();
}

function getTab(name?: string): HTMLElement | undefined {
  const tabs = [...document.querySelectorAll<HTMLElement>('[role="tab"]')];
  return tabs.find((tab) => tab.textContent?.includes(`Page ${name}`));
}

beforeEach(() => {
  loads = [];
  setUpApp({ page: '{{options.viewId}}' });
  registerTemplates(app.template);
  app.augment('settingsStore', new SettingsStore());
});

test('switches views with tabs, by touch and by keyboard', async () => {
  open();
  expect(getShown()).toBe('a');
  getTab('b')?.click();
  expect(getShown()).toBe('b');
  getTab('b')?.focus();
  const keys = { ArrowRight: 'c', Home: 'a', End: 'c', ArrowLeft: 'b' };
  for (const [key, name] of Object.entries(keys)) {
    await userEvent.keyboard(`{${key}}`);
    expect([key, getShown()]).toEqual([key, name]);
    expect(document.activeElement).toBe(getTab(name));
  }
  expect([...document.querySelectorAll('[aria-selected="true"]')]).toEqual([getTab('b')]);
  expect(document.querySelector('[role="tabpanel"][aria-label="Page b"]')?.textContent).toBe('b');
});

test.each<[what: string, options: object, visits: string, expected: string[]]>([
  ['a view loads when it is first shown', {}, 'bab', ['a', 'b forced']],
  ['a view that the user left while it was loading loads again', {}, 'cac', ['a', 'c forced', 'c forced']],
  ['without lazy loading all views load immediately', { lazyLoad: false }, 'ba', ['a', 'b', 'c']],
  ['a view can load each time it is shown', { loadViewOnSwitch: true }, 'ba', ['a', 'b forced', 'a forced']],
])('%s', (_what, options, visits, expected) => {
  const container = open(options);
  container.loadData();
  for (const name of visits) container.switchView({ index: NAMES.indexOf(name) });
  expect(loads).toEqual(expected);
});

test('loads changed data: immediately for the visible view, later for the others', async () => {
  const container = open();
  await container.loadData();
  container.resetLoadedState(['b']);
  await container.reloadCurrentView();
  container.switchView({ index: 1 });
  expect(loads).toEqual(['a', 'a', 'b forced']);
});

test('remembers the visible view for the next time', () => {
  const options = { activeTabStorageKey: 'my-tab' };
  open(options).switchView({ index: 2 });
  open(options);
  expect(getShown()).toBe('c');
  open(options, ['a', 'b']);
  expect(getShown()).toBe('a');
});

test('shows no tabs for a single view, and accepts an empty list', async () => {
  open({}, ['a']);
  expect([getShown(), getTab('a')]).toEqual(['a', undefined]);
  open({ omitSwitcherForOneView: false }, ['a']);
  expect(getTab('a')).toBeDefined();
  await expect(open({}, []).loadData()).resolves.toEqual([]);
});

test('keeps the visible view and its tabs when rendered again', () => {
  const container = open();
  container.switchView({ index: 1 });
  container.render();
  expect(getShown()).toBe('b');
  expect(getTab('b')?.ariaSelected).toBe('true');
  getTab('a')?.click();
  expect(getShown()).toBe('a');
});

test("passes only the visible view's actions on to the screen", () => {
  const container = open();
  const onAction = vi.fn();
  container.on('component:action', onAction);
  container.switchView({ index: 1 });
  for (const child of container.getViews()) child.propagateComponentAction({ name: 'header:click' });
  expect(onAction).toHaveBeenCalledTimes(1);
});

test('shows a count next to the title', () => {
  const container = open();
  container.updateSwitcherSubtitle(1, 12);
  expect(getTab('b')?.querySelector('.count')?.textContent).toBe('12');
});

test('replaces the tabs with a list', async () => {
  const container = open({ viewSwitcher: DROPDOWN, activeIndex: 1 });
  container.updateSwitcherSubtitle(2, 5);
  const select = document.querySelector('select');
  expect([...(select?.options ?? [])].map(({ text }) => text)).toEqual(['Page a', 'Page b', 'Page c (5)']);
  expect(select?.value).toBe('1');
  await userEvent.selectOptions(select as HTMLSelectElement, 'Page a');
  expect(getShown()).toBe('a');
});

test('disposes its switcher and its views', () => {
  const container = open();
  const { viewSwitcher } = container;
  container.dispose();
  expect(viewSwitcher).toMatchObject({ disposed: true });
  expect([container.currentView, document.body.textContent]).toEqual([undefined, '']);
});
