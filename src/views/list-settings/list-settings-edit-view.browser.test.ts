import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import { startScreens } from '../../test-screens';
import { enterArea } from '../../ui/areas/area-loader';
import { openListSettings } from '../filters/filter-screens';
import listSettings from '.';

beforeEach(async () => {
  startScreens();
  enterArea(listSettings);
  await openListSettings('Accounts');
});

const getBadge = (text: string) =>
  page.elementLocator(document.body).getByText(text, { exact: true }).element();
const press = (name: string) => page.getByRole('button', { name, exact: true }).click();

/** Drags the badge of a field to the center of a drop zone. */
function drag(text: string, selector: string): void {
  const badge = getBadge(text);
  const from = badge.getBoundingClientRect();
  const detail = { x: from.x + 5, y: from.y + 5 };
  badge.dispatchEvent(new CustomEvent('longTap', { bubbles: true, cancelable: true, detail }));
  const { x, y, width, height } = document.querySelector(selector)?.getBoundingClientRect() ?? new DOMRect();
  const point = { clientX: x + width / 2, clientY: y + height / 2 };
  document.dispatchEvent(new PointerEvent('pointermove', point));
  document.dispatchEvent(new PointerEvent('pointerup', point));
}

const getLayout = () => app.listLayouts.getListConfig('Accounts', 'list');

test('keeps a layout as the user’s own until it is reset, and requires at least one field', async () => {
  const first = getLayout();
  for (const name of ['Name', 'City', 'Industry', 'Type']) drag(name, '.area--remove-field');
  await press('Save');
  await expect.element(page.getByText('Choose at least one field.')).toBeVisible();
  drag('Phone', '.area--new-item');
  await press('Save');
  expect(getLayout()).toMatchObject({ fields: [{ name: 'phone_office' }], isSavedByUser: true });

  await openListSettings('Accounts');
  vi.spyOn(app.dialogs, 'showConfirm').mockResolvedValue(true);
  await press('Start over');
  await expect.element(page.getByText('Industry')).toBeVisible();
  await press('Save');
  expect(getLayout()).toEqual(first);
});

test('only loses a changed arrangement when the user cancels or says so', async () => {
  const showConfirm = vi.spyOn(app.dialogs, 'showConfirm').mockResolvedValue(false);
  drag('Name', '.area--remove-field');
  app.controller.handleBackButton();
  await expect.poll(() => showConfirm).toHaveBeenCalledOnce();
  drag('Phone', '.area--new-item');
  await press('Save');
  const saved = getLayout();
  expect(saved).toMatchObject({ isSavedByUser: true });
  await openListSettings('Accounts');
  drag('City', '.area--remove-field');
  await press('Cancel');
  await expect.element(page.getByRole('button', { name: 'Cancel' })).not.toBeInTheDocument();
  expect(showConfirm).toHaveBeenCalledOnce();
  expect(getLayout()).toEqual(saved);
});

test('finds fields by name', async () => {
  const getShown = () =>
    [...document.querySelectorAll<HTMLElement>('.box-available__list > [data-name]')]
      .filter((badge) => badge.checkVisibility())
      .map(({ textContent }) => textContent.trim());
  await page.getByRole('searchbox').fill('EM');
  await expect.poll(getShown).toEqual(['Email']);
  await page.getByRole('searchbox').fill('?');
  await expect.element(page.getByText('No such field')).toBeVisible();
  await press('Clear');
  expect(getShown().length).toBeGreaterThan(3);
});
