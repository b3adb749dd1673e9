/*
 * Checks that a value reads the same whether its label is plain text or is parsed as HTML, which
 * needs the value escaped first.
 */
import { expect, test } from 'vitest';
import { app } from '../../framework/app';
import { startApp } from '../../test-app';
import { getLabelText } from './label-text';

test.each([
  ['"{{name}}" is saved', '"A & <b>" is saved'],
  ['"{{name}}" waits. <a href="{{link}}">Show</a>', '"A & <b>" waits. Show'],
])('the text of %s', (label, text) => {
  startApp();
  Object.assign(app.lang.getAppStrings(), { LBL_TEST: label });
  expect(getLabelText('LBL_TEST', { name: 'A & <b>' })).toBe(text);
});
