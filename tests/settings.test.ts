import { expect } from 'vitest';
import { restart } from './device-store.ts';
import { enter, getTitle, journey, onEachDevice } from './journey.ts';

onEachDevice(() => {
  journey('settings are tried, dropped by Cancel, and kept by Save', async ({ page }) => {
    await enter(page);
    await getTitle(page, 'Global Search').waitFor();
    await page.goto('/#Settings');
    const theme = page.getByLabel('Theme');
    await theme.selectOption('Dark');
    await page.locator('body.theme-dark').waitFor();
    await page.getByRole('button', { name: 'Cancel' }).click();
    await expect.poll(() => page.locator('body.theme-dark').count()).toBe(0);

    await page.goto('/#Settings');
    await page.getByLabel('Font Size').selectOption('Extra huge');
    await page.getByLabel('Start Screen').selectOption('Specific Module');
    await page.getByLabel('Selected Module').selectOption('Contacts');
    await page.getByRole('switch', { name: 'Enhanced Security Mode' }).click();
    await page.getByRole('button', { name: 'Save' }).click();
    await expect.poll(() => page.evaluate(() => document.documentElement.style.fontSize)).toBe('22px');

    await page.goto('/#');
    await restart(page);
    await getTitle(page, 'Contacts').waitFor();
    expect(await page.evaluate(() => document.documentElement.style.fontSize)).toBe('22px');
  });
});

journey('another language is there with the next screen', async ({ page }) => {
  await enter(page);
  await getTitle(page, 'Global Search').waitFor();
  await page.goto('/#Settings');
  await page.getByLabel('Language').selectOption('Deutsch');
  await page.getByRole('button', { name: 'Save' }).click();
  await getTitle(page, 'Suche').waitFor();
});
