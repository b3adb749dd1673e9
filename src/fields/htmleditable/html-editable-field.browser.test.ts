/*
 * Checks how formatted text is shown, edited and saved. The first tests call the two URL functions
 * directly, and the others open real screens, whose requests the fake network answers. Such a test
 * has to navigate first and then answer, and it polls for whatever loads later, such as the
 * editor's document.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import { startScreens } from '../../test-screens';
import { showEmbeddedFiles, storeEmbeddedFiles } from './embedded-files';

const FILE = 'EmbeddedFiles/1/file/picture';
/**
 * The uppercase tag and the old API version reveal any rewriting: the parser would return <p>, and
 * a shown URL gets v11_20.
 */
const report = `<P>Oven</P><img src="rest/v11_1/${FILE}">`;

let network: FakeNetwork;

beforeEach(() => {
  network = startScreens();
  vi.spyOn(app.api, 'getDownloadToken').mockReturnValue('secret');
  vi.spyOn(console, 'error').mockImplementation(() => {});
});

test.each([
  [`<img src="rest/v11_1/${FILE}?a=1">`, `<img src="/rest/v11_20/${FILE}?a=1&amp;download_token=secret">`],
  [`<a href="rest/v10/${FILE}">a</a>`, `<a href="/rest/v11_20/${FILE}?download_token=secret">a</a>`],
])('%s is shown with the token and saved without it', (stored, shown) => {
  expect(showEmbeddedFiles(stored)).toBe(shown);
  // The stored API version isn't restored. Both v11_1 and v10 come back as v11_20, because showing
  // keeps only the path after the version.
  expect(storeEmbeddedFiles(shown)).toBe(stored.replace(/v1\d(_1)?/, 'v11_20'));
});

// A URL counts only if it fills a whole attribute, so neither one inside a longer address nor one
// in plain text matches. The parser still runs here, so the samples are written as it serialises
// them.
test.each([
  `<img src="https://other.example/?&quot;rest/v11_1/${FILE}&quot;">`,
  `<img src="https://other.example/rest/v11_1/${FILE}">`,
  `<p>"rest/v11_1/${FILE}"</p>`,
])('%s never gets the token', (html) => {
  expect(showEmbeddedFiles(html)).toBe(html);
});

const getForm = () =>
  app.controller.layoutManager
    .getLayouts()
    .find(({ module }) => module === 'Cases')
    ?.getMainView();
const getStored = () => getForm()?.context?.get('model')?.get('visit_report');

/** Returns the editor's text, and the form behind it. */
async function openEditor(visit_report = report) {
  app.controller.navigate('Cases/a1/edit');
  await network.answer('Cases/a1', { id: 'a1', name: 'Oven', visit_report });
  const form = getForm();
  const button = page.getByRole('button', { name: /Report of the visit/ });
  await expect.element(button).toHaveAccessibleDescription('Oven');
  await button.click();
  const getText = () => document.querySelector<HTMLIFrameElement>('.html-editor__text')?.contentDocument;
  // The frame's document is looked up again at each attempt, because it can be replaced while the
  // editor loads.
  await expect.poll(() => getText()?.body.isContentEditable).toBe(true);
  return { body: getText()?.body ?? document.body, form };
}

test('keeps a text exactly as written when the user opens the editor but changes nothing', async () => {
  await openEditor();
  await page.getByText('Save').last().click();
  // The comparison is exact, so even a harmless pass through the parser would fail.
  expect(getStored()).toBe(report);
});

test('saves a changed text without the token, even after the form was redrawn', async () => {
  const { body, form } = await openEditor();
  // The editor stays open while the form redraws its fields, so its result has to reach the field
  // that is current by then.
  form?.render();
  body.querySelector('p')?.append(' fits');
  await page.getByText('Save').last().click();
  await expect.poll(getStored).toContain('<p>Oven fits</p>');
  // The quote right after the path proves that no token follows it.
  expect(getStored()).toContain(`src="rest/v11_20/${FILE}"`);
});

test('shows a text in the colours of the theme, whatever its own are, also after the theme has changed', async () => {
  document.body.classList.add('theme-dark');
  const { body, form } = await openEditor('<b style="color: black">Oven</b>');
  // Removing the class alone announces nothing, so editor and preview keep their dark styles until
  // the event is triggered below.
  document.body.classList.remove('theme-dark');
  expect(getComputedStyle(body.querySelector('b') ?? body).color).toBe('rgb(255, 255, 255)');
  const getPreview = () => form?.$('.iframe--visit_report').attr('srcdoc');
  expect(getPreview()).toContain('color: #fff');
  app.events.trigger('app:theme:changed');
  await expect.poll(getPreview).toContain('color: #000');
});

test('a text that turns out to be locked is readable but not editable', async () => {
  app.controller.navigate('Cases/a1/edit');
  // The lock comes with the record, after the navigation, so the field can't rely on what it found
  // out when it was created.
  const _acl = { fields: { visit_report: { write: 'no' } } };
  const visit_report = 'Hi Sally,<div>the <b>oven</b> fits.</div>';
  await network.answer('Cases/a1', { id: 'a1', name: 'Crumbs', visit_report, _acl });
  const text = page.getByText('Hi Sally');
  await expect.poll(() => text.element().textContent).toBe('Hi Sally,\nthe oven fits.');
  await text.click();
  await expect.element(page.getByTitle('Description')).toBeVisible();
  expect(document.querySelector('.html-editor__text')).toBeNull();
});

test('an email that was sent as plain text shows it, also when it is opened', async () => {
  app.controller.navigate('Emails/e1');
  // There is no description_html in the answer, so the field falls back to the plain description
  // and escapes it: <b> stays visible as text.
  await network.answer('Emails/e1', {
    id: 'e1',
    name: 'Oven',
    description: 'Hi Sally,\n\nit is <b> cm wide.',
  });
  const text = page.getByText('Hi Sally');
  await expect.poll(() => text.element().textContent).toBe('Hi Sally,\n\nit is <b> cm wide.');
  await text.click();
  await expect.poll(() => document.querySelector('iframe')?.srcdoc).toContain('it is &lt;b&gt; cm wide.');
});
