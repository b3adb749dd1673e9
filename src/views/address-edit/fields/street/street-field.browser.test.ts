import '../../../../styles';
import { expect, it } from 'vitest';
import { openField, setUpFields } from '../../../../fields/test-field';
import { enterArea } from '../../../../ui/areas/area-loader';
import addressEdit from '../..';

it('grows with the text while the user types, up to half of the screen', () => {
  setUpFields();
  enterArea(addressEdit);
  const [input] = openField('edit', { type: 'street' }, { name: 'Oven' }).$('textarea').get();
  if (!(input instanceof HTMLTextAreaElement)) throw new Error('There is no input.');
  const heights = ['Oven', 'Oven\n'.repeat(6), 'Oven\n'.repeat(99)].map((text) => {
    input.value = text;
    input.dispatchEvent(new InputEvent('input', { bubbles: true }));
    return [input.clientHeight, input.scrollHeight > input.clientHeight];
  });
  const half = Math.round(innerHeight / 2);
  expect(heights).toEqual([
    [expect.any(Number), false],
    [expect.any(Number), false],
    [half, true],
  ]);
});
