import { expect, test } from 'vitest';
import { app } from '../../framework/app';
import { Context } from '../../framework/records/context';
import { startScreens } from '../../test-screens';
import { enterArea } from '../../ui/areas/area-loader';
import richText from '.';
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
