/*
 * Checks in a browser, with the app's styles, how a long text is shortened and that measuring ends
 * with its screen. Sizes are reported some time after rendering, so the tests poll the button's
 * state.
 */
import '../../styles';
import { expect, it, onTestFinished, vi } from 'vitest';
import { openField, setUpFields } from '../test-field';

it('shows the beginning of a long text, and all of it after a tap', async () => {
  setUpFields();
  // The Arabic first line makes the direction right-to-left, and `<b>` must appear as plain text.
  const name = `شركة الميناء\n${'Oven <b>\n'.repeat(1200)}`.trim();
  const field = openField('detail', { type: 'textarea' }, { name });
  const text = field.$('.field-text').get(0);
  const more = field.$('.field-text__more').get(0);
  if (!text || !more) throw new Error('There is no text.');
  expect([text.textContent, getComputedStyle(text).direction]).toEqual([name, 'rtl']);
  await expect.poll(() => more.hidden).toBe(false);
  expect(text.clientHeight).toBeLessThan(300);
  more.click();
  expect(text.clientHeight).toBeGreaterThan(10_000);
  await expect.poll(() => more.hidden).toBe(true);
});

it('no longer measures a formatted text after its screen was closed', async () => {
  setUpFields();
  const onError = vi.fn((event: Event) => event.preventDefault());
  window.addEventListener('error', onError);
  onTestFinished(() => window.removeEventListener('error', onError));
  const field = openField('detail', { type: 'htmleditable' }, { name: '<p>See <a href="#">it</a></p>' });
  await expect.poll(() => field.$('.field-text__more').prop('hidden')).toBe(false);
  field.dispose();
  // Resize observers run after the animation callbacks of a frame, so the timeout set inside one
  // lets them finish first.
  await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  expect(onError).not.toHaveBeenCalled();
});
