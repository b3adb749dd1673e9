import { expect, test } from 'vitest';
import { app } from '../../framework/app';
import { Context } from '../../framework/records/context';
import { startScreens } from '../../test-screens';
import { enterArea } from '../../ui/areas/area-loader';
import richText from '.';
import { buildDocument } from './build-document';
import { HtmlPreviewView } from './html-preview-view';

test('shows a malicious email, and never runs its scripts', async () => {
  startScreens();
  enterArea(richText);
  const html = `"><b>Hello</b><img src=x onerror="parent.postMessage('ran', '*')">
    <script>parent.postMessage('ran', '*')</script>`;
  const heard: unknown[] = [];
  window.addEventListener('message', ({ data }) => heard.push(data));
  const view = app.view.createView({ name: HtmlPreviewView, context: new Context({ html }) });
  view.render();
  const [frame] = view.$('iframe').get();
  const isLoaded = new Promise((resolve) => frame?.addEventListener('load', resolve));
  document.body.append(view.el);
  await isLoaded;
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(frame?.getAttribute('srcdoc')).toContain('<b>Hello</b>');
  expect([view.$('b, img').length, heard.filter((data) => data === 'ran')]).toEqual([0, []]);
});

test('writes each paragraph in the direction of its own words, and items of lists beside their bullets', async () => {
  startScreens();
  const frame = document.createElement('iframe');
  const text = '<p>Hello!</p><p>שלום!</p><p dir="ltr">שלום!</p><ul><li>שלום!</li></ul>';
  frame.srcdoc = buildDocument(text, '');
  const isLoaded = new Promise((resolve) => frame.addEventListener('load', resolve));
  document.body.append(frame);
  await isLoaded;
  const measure = (element: Element) => {
    const page = element.ownerDocument;
    const [first, last] = [0, element.textContent.length - 1].map((index) => {
      const range = page.createRange();
      range.setStart(element.firstChild ?? page, index);
      range.setEnd(element.firstChild ?? page, index + 1);
      return range.getBoundingClientRect().left;
    });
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
