import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { lastRequest, requests } from '../../framework/records/test-app';
import { registerTemplates } from '../../ui/template-inventory';
import { setUpApp } from '../../ui/test-app';
import { type TagFilterChange, TagPanelView } from './tag-panel-view';

const VIP = { id: 't1', name: 'VIP', name_lower: 'vip', tags__name_lower: 'vip' };
const VINTAGE = { id: 't2', name: 'Vintage', name_lower: 'vintage', tags__name_lower: 'vintage' };

const onChange = vi.fn();
const onClose = vi.fn();
let panel: TagPanelView;

beforeEach(() => {
  setUpApp();
  registerTemplates(app.template);
  Object.assign(app, { network: { type: 'wifi' } });
  Object.assign(app.controller, { getScreenContext: () => ({}) });
  panel = app.view.createView({ name: TagPanelView, module: 'Accounts' });
  document.body.append(panel.el);
  panel.on({ 'tagfilter:changed': onChange.mockReset(), 'tagpanel:closed': onClose.mockReset() });
});
afterEach(() => panel.dispose());

const press = (name: string) => panel.$(`button:contains(${name})`).trigger('click');
const getTags = () =>
  panel
    .$('.selectable-item')
    .get()
    .map((tag) => `${tag.textContent}${tag.ariaPressed === 'true' ? '*' : ''}`);

async function search(query: string, ...records: object[]): Promise<void> {
  const loading = panel.loadData({ query });
  lastRequest().answer({ records });
  await loading;
}

test('finds tags by their first letters, and keeps the selected ones at the front', async () => {
  await search('vi', VINTAGE, VIP);
  expect(lastRequest()).toMatchObject({
    line: 'read Tags',
    params: { fields: 'name,name_lower', filter: [{ name_lower: { $starts: 'vi' } }], max_num: 15 },
  });
  press('VIP');
  expect(onChange.mock.calls).toEqual([[{ tags: [VIP], cancel: false }]]);
  expect(panel.getPreparedState()).toEqual({ tagFilters: ['t1'] });
  await search('vint', VINTAGE);
  expect(getTags()).toEqual(['VIP*', 'Vintage']);
  await panel.loadData();
  expect([getTags(), requests.length]).toEqual([['VIP*'], 2]);
});

test('reloads the tags from the device when the server has added some', async () => {
  await search('vi', VIP);
  panel.bindGlobalEvents();
  app.events.trigger('offline:data:updated', { isCollection: true, cid: panel.collection.cid });
  expect(lastRequest().params).toMatchObject({ skipServerSync: true });
  lastRequest().answer({ records: [VINTAGE, VIP] });
  await expect.poll(getTags).toEqual(['Vintage', 'VIP']);
});

test('ignores a late response', async () => {
  const first = panel.loadData({ query: 'vi' });
  const late = lastRequest();
  await search('vint', VINTAGE);
  late.answer({ records: [VIP] });
  await first;
  expect([late.aborted, getTags()]).toEqual([true, ['Vintage']]);
  const last = panel.loadData({ query: 'x' });
  panel.dispose();
  await last;
  expect(lastRequest().aborted).toBe(true);
});

test('says that no tags match, but not when the search has failed', async () => {
  const isSaid = () => panel.$('.view__tags-no-tags-found').is(':not(.hide)');
  const failing = panel.loadData({ query: 'x' });
  lastRequest().fail(500);
  await expect(failing).rejects.toBeInstanceOf(HttpError);
  expect(isSaid()).toBe(false);
  await search('x');
  expect(isSaid()).toBe(true);
});

test('reverts a selection that the owner rejects', async () => {
  await search('v', VIP);
  panel.once('tagfilter:changed', (change: TagFilterChange) => {
    change.cancel = true;
  });
  press('VIP');
  expect(getTags()).toEqual(['VIP']);
  Object.assign(app, { network: { type: 'none' } });
  expect(panel.getPreparedState()).toBeNull();
});

test('starts with the tags of its screen, and clears the selection when it closes', () => {
  const tagFilter = [{ id: 't1', name: 'VIP' }];
  app.controller.getScreenContext = () => ({ data: { tagFilter } });
  panel.onAfterShow();
  expect(onChange.mock.lastCall).toEqual([{ tags: [VIP], cancel: false }]);
  press('VIP');
  // The user returns from a record.
  panel.onAfterShow();
  expect(getTags()).toEqual(['VIP']);
  press('VIP');
  const close = () => panel.$('.view__tag-panel-close-icon').trigger('click');
  close();
  expect(onChange.mock.lastCall).toEqual([{ tags: [], cancel: false }]);
  close();
  expect([onChange.mock.calls.length, onClose.mock.calls.length]).toEqual([4, 2]);
});
