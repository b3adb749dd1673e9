import { enter, getTitle, journey } from './journey.ts';

journey.override('server', {
  data: { records: { Accounts: [{ id: 'bakery', name: 'Bakery' }] }, links: {} },
});

/** What somebody who runs the app puts into its page. */
const EXTENSION = `<script type="module">
  class StarsField extends app.view.TarvoField {
    format(value) {
      return '★'.repeat(value);
    }
  }
  app.customizationApi.register(StarsField, { metadataType: 'stars' });
  app.customizationApi.registerMainMenuItem({
    label: 'Say hello',
    handler: () => app.alert.show('hello', { level: 'success', messages: 'Hello from the extension' }),
  });
</script>`;

journey('a script in the page adds a menu item and a type of field', async ({ app, page }) => {
  const field = { module: 'Accounts', name: 'rating_c', type: 'stars', label: 'Stars' };
  await fetch(`${app.address}/_sample/fields`, { method: 'POST', body: JSON.stringify(field) });
  await page.route('/', async (route) => {
    const answer = await route.fetch();
    const body = (await answer.text()).replace('</body>', `${EXTENSION}</body>`);
    await route.fulfill({ response: answer, body });
  });
  await page.goto('/');
  await page.reload();
  await enter(page);

  await page.getByRole('button', { name: 'Main menu' }).click();
  await page.getByText('Say hello').click();
  await page.getByText('Hello from the extension').waitFor();

  await page.goto('/#Accounts/bakery/edit');
  await page.getByLabel('Stars').fill('3');
  await page.getByRole('button', { name: 'Save' }).click();
  await getTitle(page, 'Global Search').waitFor();
  await page.goto('/#Accounts/bakery');
  await page.getByText('★★★').waitFor();
});
