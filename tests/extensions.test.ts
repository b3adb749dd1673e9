import { readFile } from 'node:fs/promises';
import type { Page } from 'playwright';
import { expect } from 'vitest';
import { enter, getTitle, journey } from './journey.ts';

const dashlets = [
  { id: 'd1', view: { type: 'stages', label: 'Stages' } },
  { id: 'd2', view: { type: 'newcomers', label: 'Latest customers' } },
];

journey.override('server', {
  data: {
    records: {
      Accounts: ['Bakery', 'Mill', 'Quay'].map((name) => ({ id: name.toLowerCase(), name })),
      Opportunities: ['New', 'New', 'Won'].map((sales_stage, id) => ({ id: `deal-${id}`, sales_stage })),
      Dashboards: [
        {
          id: 'day',
          name: 'My day',
          dashboard_module: 'Home',
          default_dashboard: true,
          metadata: { dashlets },
        },
      ],
    },
    links: {},
  },
});

/** The examples of the documentation, each as a script of its own. */
async function readExamples(): Promise<string> {
  const text = await readFile('docs/extensions.md', 'utf8');
  const examples = [...text.matchAll(/<script type="module">(.*?)<\/script>|```js\n(.*?)```/gs)];
  return examples.map(([, markup, code]) => `<script type="module">${markup ?? code}</script>`).join('');
}

async function addExamples(page: Page): Promise<void> {
  await page.route('/', async (route) => {
    const answer = await route.fetch();
    const body = (await answer.text()).replace('</body>', `${await readExamples()}</body>`);
    await route.fulfill({ response: answer, body });
  });
  await page.reload();
}

journey(
  'the examples in the documentation add a field, a screen and dashlets, and change a form',
  async ({ app, page }) => {
    const field = { module: 'Accounts', name: 'rating_c', type: 'stars', label: 'Stars' };
    await fetch(`${app.address}/_sample/fields`, { method: 'POST', body: JSON.stringify(field) });
    await addExamples(page);
    await enter(page);

    await page.getByRole('button', { name: 'Main menu' }).click();
    await page.getByRole('link', { name: 'Visits' }).click();
    await getTitle(page, 'Visits').waitFor();
    await expect.poll(() => page.getByRole('link').allTextContents()).toEqual(['Bakery', 'Mill', 'Quay']);

    const stars = page.getByLabel('Stars');
    const save = page.getByRole('button', { name: 'Save' });
    for (const count of ['3', '2']) {
      await page.goto('/#Accounts/bakery/edit');
      await stars.fill(count);
      await save.click();
      await save.waitFor({ state: 'detached' });
      await page.goto('/#Accounts/bakery');
      await page.getByText('★'.repeat(Number(count)), { exact: true }).waitFor();
    }
    await page.goto('/#Accounts/bakery/edit');
    expect(await stars.inputValue()).toBe('2');

    await page.goto('/#Notes/create');
    await page.getByLabel('Subject').fill('Ask for the key');
    await save.click();
    await page.getByText('Thank you!').waitFor();

    await page.goto('/#Dashboards/day/d1');
    await page.getByText('New').first().waitFor();
    await page.goto('/#Dashboards/day/d2');
    await page.getByRole('link', { name: 'Mill' }).click();
    await getTitle(page, 'Mill').waitFor();
  },
);
