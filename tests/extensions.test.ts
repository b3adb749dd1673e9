import { readFile } from 'node:fs/promises';
import { enter, getTitle, journey } from './journey.ts';

journey.override('server', {
  data: { records: { Accounts: [{ id: 'bakery', name: 'Bakery' }] }, links: {} },
});

/** The script that the documentation shows. */
const readExample = async () => {
  const text = await readFile('docs/extensions.md', 'utf8');
  return text.match(/<script type="module">.*?<\/script>/s)?.[0] ?? '';
};

journey(
  'the script in the documentation adds a field type, and a screen with a menu item',
  async ({ app, page }) => {
    const field = { module: 'Accounts', name: 'rating_c', type: 'stars', label: 'Stars' };
    await fetch(`${app.address}/_sample/fields`, { method: 'POST', body: JSON.stringify(field) });
    await page.route('/', async (route) => {
      const answer = await route.fetch();
      const body = (await answer.text()).replace('</body>', `${await readExample()}</body>`);
      await route.fulfill({ response: answer, body });
    });
    await page.goto('/');
    await page.reload();
    await enter(page);

    await page.getByRole('button', { name: 'Main menu' }).click();
    await page.getByRole('link', { name: 'Visits' }).click();
    await getTitle(page, 'Visits').waitFor();
    await page.getByText('1 accounts to visit').waitFor();

    await page.goto('/#Accounts/bakery/edit');
    await page.getByLabel('Stars').fill('3');
    const save = page.getByRole('button', { name: 'Save' });
    await save.click();
    await save.waitFor({ state: 'detached' });
    await page.goto('/#Accounts/bakery');
    await page.getByText('★★★').waitFor();
  },
);
