import { expect, it } from 'vitest';
import '.';

it.each([
  '<div class="field__control"><input></div>',
  '<div class="field__control"><select class="field__choice"></select></div>',
  '<input type="search" class="search-query">',
  '<p><textarea></textarea></p>',
])('an iPhone has no reason to zoom into %s, also when the user likes small letters', (html) => {
  document.documentElement.style.fontSize = '10px';
  document.body.innerHTML = html;
  const getSize = (phone: string) => {
    document.body.className = phone;
    return Number.parseFloat(
      getComputedStyle(document.querySelector('input, select, textarea') as Element).fontSize,
    );
  };
  expect(getSize('ios')).toBe(16);
  expect(getSize('android')).toBeLessThan(12);
});
