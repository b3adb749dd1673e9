import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import { TarvoView } from '../tarvo-view';
import { registerTemplates } from '../template-inventory';
import { setUpApp } from '../test-app';
import type { Area } from './area';
import { AreaLoader } from './area-loader';
import { AreaPartView } from './area-part-view';

const loadData = vi.fn(async () => {});

class Notes extends TarvoView {
  override template = 'notes';
  override loadData = loadData;
}

const part = { baseType: 'maps-filtered-list' } as const;
const load = vi.fn<() => Promise<{ default: Area }>>();

beforeEach(() => {
  setUpApp({ notes: 'Notes of {{module}}' });
  registerTemplates(app.template);
  load.mockReset().mockResolvedValue({ default: { views: [{ ...part, cmp: Notes }] } });
  loadData.mockClear();
  app.areas = new AreaLoader({ test: { views: [part.baseType], load } });
});

function open(): AreaPartView {
  const view = app.view.createView({ name: AreaPartView, part, module: 'Accounts' });
  document.body.replaceChildren(view.el);
  view.render();
  return view;
}

test('a part of a screen waits for its view, then loads', async () => {
  const waiting = open();
  expect(waiting.$('.overlay-spinner')).toHaveLength(1);
  await waiting.loadData();
  expect([waiting.el.textContent, loadData.mock.calls.length]).toEqual(['Notes of Accounts', 1]);
  // Once loaded, the view appears immediately.
  expect(open().el.textContent).toBe('Notes of Accounts');
});

test("a part that can't be loaded says so, and the user can try again", async () => {
  vi.spyOn(window, 'fetch').mockRejectedValueOnce(new TypeError('offline'));
  await open().loadData();
  await expect.element(page.getByText('ERROR_LOAD_SCREEN')).toBeVisible();
  await page.getByRole('button', { name: 'LBL_TRY_AGAIN' }).click();
  await expect.element(page.getByText('Notes of Accounts')).toBeVisible();
  await expect.poll(() => loadData).toHaveBeenCalledOnce();
});
