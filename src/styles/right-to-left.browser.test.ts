import { afterEach, beforeEach, expect, it } from 'vitest';
import '.';

beforeEach(() => document.documentElement.classList.add('rtl'));
afterEach(() => document.documentElement.classList.remove('rtl'));

/** Where the first and the last letter of a text lie in its box, in pixels from the left. */
function measure(text: string, html: string): { first: number; last: number; width: number } {
  document.body.innerHTML = `<div style="width: 200px">${html.replace('…', text)}</div>`;
  const node = document.querySelector('bdi')?.firstChild ?? document;
  const box = document.body.firstElementChild?.getBoundingClientRect() ?? new DOMRect();
  const range = document.createRange();
  const place = (index: number) => {
    range.setStart(node, index);
    range.setEnd(node, index + 1);
    return Math.round(range.getBoundingClientRect().left - box.left);
  };
  return { first: place(0), last: place(text.length - 1), width: box.width };
}

const LINE = `<div class="list-item__line ellipsis"><span class="list-item__value"><bdi>…</bdi></span></div>`;
const PICK = '<button style="width: 200px" class="field__pick"><bdi>…</bdi></button>';

it.each([
  ['a line of a list', LINE],
  ['a value that is picked', PICK],
])('%s is cut at the end of its own text', (_name, html) => {
  const english = measure('The Old Shadow Academy of the Northern Harbour', html);
  expect(english.first).toBeGreaterThanOrEqual(0);
  expect(english.last).toBeGreaterThan(english.width);
  const hebrew = measure('המרכז לציוד מאפיות, מסעדות ובתי קפה בחיפה', html);
  expect(hebrew.first).toBeLessThan(hebrew.width);
  expect(hebrew.last).toBeLessThan(0);
});

it.each([
  '<input dir="auto" value="Harbour Bakery">',
  '<input type="date">',
  '<select class="field__choice">',
])('%s has its text at the right, like its label', (html) => {
  document.body.innerHTML = `<div class="field__control">${html}</div>`;
  const control = document.querySelector('input, select') ?? document.body;
  expect(getComputedStyle(control).textAlign).toBe('right');
});

it('the hint of an empty field for files stands beside the icon', () => {
  const parts = '<i class="icon picture-icon">□</i><span class="placeholder" dir="auto">No file</span>';
  document.body.innerHTML = `<div class="field__control" style="width: 300px">${parts}</div>`;
  const [icon, hint] = [...document.querySelectorAll('i, span')].map((part) => part.getBoundingClientRect());
  expect(hint?.right).toBeLessThanOrEqual(Number(icon?.left));
});

it('a Hebrew name begins at the left in a left-to-right language', () => {
  document.documentElement.classList.remove('rtl');
  document.body.innerHTML = '<p dir="auto">המרכז לציוד</p>';
  expect(getComputedStyle(document.querySelector('p') ?? document.body).textAlign).toBe('left');
});
