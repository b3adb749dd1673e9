/*
 * Drives the editor the way a user does, with real clicks, keys and the composition events of a
 * phone's keyboard, and then reads the text inside its frame. Every test opens a text with the
 * same helper, which waits until Squire runs. Most of them follow the cursor: where writing goes
 * on after opening, a tap or an undo. Others cover the formats, the view on long texts and quotes
 * that try to cover the reply.
 */
import { beforeEach, expect, test } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { startScreens } from '../../test-screens';
import { enterArea } from '../../ui/areas/area-loader';
import richText, { buildFormDocument, editHtml } from '.';

beforeEach(() => {
  startScreens();
  enterArea(richText);
});

const getFrame = () => document.querySelector<HTMLIFrameElement>('.html-editor__text');
/**
 * Looks the body up on each call, because the frame gets another document when its content loads.
 */
const getText = () => getFrame()?.contentDocument?.body;

async function open(html: string): Promise<void> {
  editHtml({ html, resetCSS: 'body { margin: 0 }', title: 'Message' }, () => {});
  // The body becomes editable only once Squire takes it over. The view finishes its start in the
  // same go, so the text and the cursor are ready too.
  await expect.poll(() => getText()?.isContentEditable).toBe(true);
}

/** Taps at this distance below the upper edge of an element, or right at the lower edge of the editor. */
async function tap(selector?: string, distance = 0): Promise<void> {
  const height = getFrame()?.clientHeight ?? 0;
  // No element is called none, so without a selector there is no top and the tap goes to 5 pixels
  // above the lower edge. With '.signature' and -3, it goes to 3 pixels above the signature.
  const top = getText()
    ?.querySelector(selector ?? 'none')
    ?.getBoundingClientRect().top;
  const y = top === undefined ? height - 5 : top + distance;
  await page.elementLocator(getFrame() ?? document.body).click({ position: { x: 200, y } });
}

/** Types a word like the keyboard of a phone, which only reports the word so far. */
async function compose(word: string): Promise<void> {
  for (let end = 1; end <= word.length; end += 1) {
    const text = word.slice(0, end);
    // Each call replaces the word so far: 'ab' arrives as 'a', then as 'ab', and insertText then
    // completes it.
    await cdp().send('Input.imeSetComposition', { text, selectionStart: end, selectionEnd: end });
  }
  await cdp().send('Input.insertText', { text: word });
}

const MAIL =
  '<div id="new_message"><p>Hi</p><p>Mia</p></div><div class="signature"><p>Ines</p></div><div id="replycontent"><p>Oven</p></div>';

const SIGNATURE = '<div class="signature"><p>Ines</p></div>';
const EMPTY_MAIL = `<div id="new_message"><br></div>${SIGNATURE}`;
const TABLE_MAIL = `<div id="new_message"><table><tr><td>Lamp</td></tr></table></div>${SIGNATURE}`;

// The place of 'ab' shows where the cursor was on opening, and the place of 'cd' where the tap put
// it. In 'HicdMiaabInesOven', writing began after the message's last line and went on after its
// first.
test.each<[what: string, html: string, place: Parameters<typeof tap>, text: string]>([
  ['an empty text', '', [], 'abcd'],
  ['a text', '<p>Oven</p><p>fits</p>', [], 'Ovenfitsabcd'],
  ['a list', '<ul><li>lamp</li></ul>', [], 'lampabcd'],
  ['an empty email', EMPTY_MAIL, [], 'abcdInes'],
  ['an email that ends with a table', TABLE_MAIL, [], 'LampabcdInes'],
  ['an email', MAIL, [], 'HiMiaabcdInesOven'],
  ['an email, directly above its signature', MAIL, ['.signature', -3], 'HiMiaabcdInesOven'],
  ['an email, beside another line of the message', MAIL, ['#new_message p', 9], 'HicdMiaabInesOven'],
  ['an email, beside a line of the signature', MAIL, ['.signature p', 9], 'HiMiaabInescdOven'],
])('continues %s when it opens and after a tap', async (_what, html, place, text) => {
  await open(html);
  await compose('ab');
  await tap(...place);
  await compose('cd');
  expect(getText()?.textContent).toBe(text);
});

test.each([
  ['its styles want', '<style>.note { position: fixed !important; inset: 0 }</style>', 'class="note"'],
  ['an element wants', '', 'style="position: fixed; inset: 0"'],
  ['an element insists on', '', 'style="position: fixed !important; inset: 0"'],
])('a quoted email never covers the reply, whatever %s', async (_what, styles, attributes) => {
  const html = `${styles}<div id="new_message"><p>Hi</p></div><div id="replycontent"><p ${attributes}>Oven</p></div>`;
  // Looks just inside the first paragraph, which belongs to the reply. If the quote lay above it,
  // the result would be 'Oven'.
  const getTextAtTop = (page?: Document | null) => {
    const { left = 0, top = 0 } = page?.querySelector('p')?.getBoundingClientRect() ?? {};
    return page?.elementFromPoint(left + 5, top + 5)?.textContent;
  };
  await open(html);
  expect(getTextAtTop(getFrame()?.contentDocument)).toBe('Hi');
  // The same email must also behave in the document for forms, which has no editor.
  const frame = document.createElement('iframe');
  frame.srcdoc = buildFormDocument(html, '');
  document.body.replaceChildren(frame);
  await expect.poll(() => getTextAtTop(frame.contentDocument)).toBe('Hi');
});

test.each(['Bold', 'Italic', 'Underline'])('%s stays off on the next line', async (name) => {
  await open('');
  const format = page.getByRole('button', { name });
  await format.click();
  await userEvent.keyboard('Title');
  await format.click();
  await userEvent.keyboard('{Enter}www.mill.io{Enter}');
  // The address becomes a link, which changes the markup once more, so the formats are counted
  // only after that.
  await expect.poll(() => getText()?.querySelector('a')?.textContent).toBe('www.mill.io');
  expect(getText()?.querySelector('b, i, u')?.textContent).toBe('Title');
  expect(getText()?.querySelectorAll('b, i, u')).toHaveLength(1);
});

test('Undo brings back each word that the keyboard of a phone replaced, and then the user goes on', async () => {
  await open('<p>Oven</p>');
  // Selects the letters before the cursor: 4 for 'fits', 5 for 'leaks'. The next word then
  // replaces them.
  const selectBack = (letters: number) =>
    userEvent.keyboard(`{Shift>}${'{ArrowLeft}'.repeat(letters)}{/Shift}`);
  await compose(' fits');
  await selectBack(4);
  await compose('leaks');
  await selectBack(5);
  // A suggestion of the keyboard
  await cdp().send('Input.insertText', { text: 'works' });
  const texts = [getText()?.textContent];
  for (let step = 0; step < 3; step += 1) {
    await page.getByRole('button', { name: 'Undo' }).click();
    texts.push(getText()?.textContent);
  }
  // One undo takes back a whole word, although each composed word arrived in several steps.
  expect(texts).toEqual(['Oven works', 'Oven leaks', 'Oven fits', 'Oven']);
  // After the last undo, the cursor must be at the end of the text again, or the letter would land
  // elsewhere than in 'Ovens'.
  await compose('s');
  expect(getText()?.textContent).toBe('Ovens');
});

test('the cursor stays in sight on new lines, and when the keyboard of a phone opens', async () => {
  await open('<p>Oven</p>'.repeat(40));
  const isInSight = () => {
    // Any comparison with NaN is false, so a missing element counts as out of sight.
    const { bottom = Number.NaN } = getText()?.lastElementChild?.getBoundingClientRect() ?? {};
    // Browsers round the height in different ways.
    return bottom <= (getFrame()?.clientHeight ?? 0) + 1;
  };
  await userEvent.keyboard('{Enter}{Enter}');
  expect(isInSight()).toBe(true);
  // Half the height stands for the space that a phone's keyboard leaves. The frame hears of its
  // new size a little later, hence the poll.
  document.querySelector<HTMLElement>('.html-editor')?.style.setProperty('height', '50%');
  await expect.poll(isInSight).toBe(true);
});
