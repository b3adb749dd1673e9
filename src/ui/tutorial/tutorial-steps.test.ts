/*
 * Checks which tutorial step a screen gets, given its module and the versions in which the user
 * saw each step, and where the text goes beside its mark.
 */
import { expect, test } from 'vitest';
import { placeText } from '../../views/tutorial/place-mark';
import { chooseStep, prepareSteps, tutorialSteps } from './tutorial-steps';

const content = [{ selector: '.menuBtn', text: 'LBL' }];
/**
 * All but one have no version, so having seen them once is enough.
 */
const steps = {
  list: { content },
  'list~Calls': { content, updatedVersion: 2.7 },
  'list:Leads:Tasks': { content },
  'list-settings': { content },
};

test.each([
  ['the step for the module', {}, 'Leads', 'list:Leads:Tasks'],
  ['the step for all other modules', {}, 'Accounts', 'list~Calls'],
  ['the general step for an excluded module', {}, 'Calls', 'list'],
  ['the next step after that', { 'list~Calls': '61.0' }, 'Accounts', 'list'],
  ['a step again after it has changed', { 'list~Calls': '2.6' }, 'Accounts', 'list~Calls'],
  ['nothing when the user has seen all steps', { 'list~Calls': '61.0', list: '61.0' }, 'Accounts', undefined],
])('shows %s', (_what, viewed: Record<string, string>, module, key) => {
  expect(chooseStep(steps, viewed, 'list', module)).toBe(key);
});

// Its only mark is for phones, and steps without marks are dropped.
test('a browser has no step about swiping', () => {
  expect(Object.keys(prepareSteps(tutorialSteps, false))).not.toContain('list');
});

test.each([
  ['at the start of the screen the text starts at the mark', 0, { left: 0, top: 64, align: 'left' }],
  ['at the end of the screen the text ends at the mark', 346, { left: 230, top: 64, align: 'right' }],
])('%s', (_case, left, place) => {
  // At the end, 346 + 44 - 160 gives 230.
  const mark = { left, top: 0, width: 44, height: 64 };
  expect(placeText(mark, { width: 160, height: 40 }, { width: 390, height: 844 })).toEqual(place);
});
