/*
 * Loads the built documents into real frames and observes what the browser does with them: which
 * scripts run, which addresses it refuses, where links lead and on which side text stands. Most of
 * this can't be read from the HTML string. Since frames load in their own time, the tests wait for
 * the load event or poll for the outcome.
 */
import { expect, test } from 'vitest';
import { app } from '../../framework/app';
import { Context } from '../../framework/records/context';
import { startScreens } from '../../test-screens';
import { enterArea } from '../../ui/areas/area-loader';
import richText from '.';
import { buildDocument, buildFormDocument } from './build-document';
import { HtmlPreviewView } from './html-preview-view';

test('shows a malicious email, and never runs its scripts', async () => {
  startScreens();
  enterArea(richText);
  // The first two characters would end the srcdoc attribute if the template didn't escape the
  // page. The rest would then become elements of the app itself, which the count of b and img
  // below would show.
  const html = `"><b>Hello</b><img src=x onerror="parent.postMessage('ran', '*')">
    <script>parent.postMessage('ran', '*')</script>`;
  const heard: unknown[] = [];
  // Listens before the frame exists, so that no message can come too early.
  window.addEventListener('message', ({ data }) => heard.push(data));
  const view = app.view.createView({ name: HtmlPreviewView, context: new Context({ html }) });
  view.render();
  const [frame] = view.$('iframe').get();
  // The frame loads only once it is in the page, so the promise has to be there before the append.
  const isLoaded = new Promise((resolve) => frame?.addEventListener('load', resolve));
  document.body.append(view.el);
  await isLoaded;
  // There is no event for a script that doesn't run, so a late message gets some time to arrive.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(frame?.getAttribute('srcdoc')).toContain('<b>Hello</b>');
  // Only 'ran' counts, because other code in the page may send messages as well.
  expect([view.$('b, img').length, heard.filter((data) => data === 'ran')]).toEqual([0, []]);
});

/** Collects the addresses that a document may not load. */
function watchBlocked(html: string): Set<string> {
  const frame = document.createElement('iframe');
  document.body.prepend(frame);
  const blocked = new Set<string>();
  const page = frame.contentDocument ?? document;
  // Writing into the open document lets the listener be there before the first element is parsed.
  // It has to follow open(), which removes the document's listeners.
  page.open();
  page.addEventListener('securitypolicyviolation', ({ blockedURI }) => blocked.add(blockedURI));
  page.write(html);
  page.close();
  return blocked;
}

test.each([
  ['an email', buildDocument],
  ['a reply', buildFormDocument],
])('%s shows its pictures wherever they come from, but plays nothing', async (_what, build) => {
  startScreens();
  const [picture, sound, film] = ['picture', 'sound', 'film'].map((name) => `https://shop.example/${name}`);
  const mail = `<img src="${picture}"><p style="background: url(${picture})">Oven</p>`;
  const blocked = watchBlocked(
    build(
      `<div id="replycontent">${mail}<audio src="${sound}"></audio><video src="${film}"></video></div>`,
      '',
    ),
  );
  // An exact set: both media addresses must be refused, while the picture, used once as an element
  // and once as a background, must not appear.
  await expect.poll(() => blocked).toEqual(new Set([sound, film]));
});

test('a link to another part of an email scrolls there, and all others open outside', async () => {
  startScreens();
  const frame = document.createElement('iframe');
  // The email's own target would replace the whole app, so neither link may keep it.
  const links = ['#part2', 'https://mill.io'].map((href) => `<a href="${href}" target="_top">Read</a>`);
  frame.srcdoc = buildDocument(
    `${links.join('')}<p style="height: 5000px"></p><h2 id="part2">Ovens</h2>`,
    '',
  );
  const isLoaded = new Promise((resolve) => frame.addEventListener('load', resolve));
  document.body.append(frame);
  await isLoaded;
  const [toPart, toSite] = frame.contentDocument?.querySelectorAll('a') ?? [];
  // Without a target of its own, the link follows the document's base element, which opens a new
  // window.
  expect(toSite?.hasAttribute('target')).toBe(false);
  // At the second tap, the frame is already at the address of that part, and the link must still
  // scroll.
  for (const _tap of [1, 2]) {
    frame.contentWindow?.scrollTo(0, 0);
    toPart?.click();
    await expect.poll(() => frame.contentWindow?.scrollY).toBeGreaterThan(4000);
  }
  // The heading is still there, so the link scrolled and didn't load another page into the frame.
  expect(frame.contentDocument?.querySelector('h2')?.textContent).toBe('Ovens');
});

test('writes each paragraph in the direction of its own words, and items of lists beside their bullets', async () => {
  startScreens();
  const frame = document.createElement('iframe');
  const text = '<p>Hello!</p><p>שלום!</p><p dir="ltr">שלום!</p><ul><li>שלום!</li></ul>';
  frame.srcdoc = buildDocument(text, '');
  const isLoaded = new Promise((resolve) => frame.addEventListener('load', resolve));
  document.body.append(frame);
  await isLoaded;
  // Compares the left edges of the first and last characters. The final exclamation mark shows the
  // direction of the paragraph: in 'שלום!' it stands left of the word when the paragraph runs from
  // right to left, but right of it with dir="ltr", although the letters themselves run the same
  // way.
  const measure = (element: Element) => {
    const page = element.ownerDocument;
    const [first, last] = [0, element.textContent.length - 1].map((index) => {
      const range = page.createRange();
      range.setStart(element.firstChild ?? page, index);
      range.setEnd(element.firstChild ?? page, index + 1);
      return range.getBoundingClientRect().left;
    });
    // The character further left decides the side, measured against the middle of the body.
    const isAtLeft = Math.min(Number(first), Number(last)) < page.body.clientWidth / 2;
    return `${Number(first) < Number(last) ? 'to the right' : 'to the left'}, at the ${isAtLeft ? 'left' : 'right'}`;
  };
  expect([...(frame.contentDocument?.querySelectorAll('p, li') ?? [])].map(measure)).toEqual([
    'to the right, at the left',
    'to the left, at the right',
    'to the right, at the left',
    'to the left, at the left',
  ]);
});
