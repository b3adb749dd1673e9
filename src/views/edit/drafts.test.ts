import { expect, test } from 'vitest';
import { Drafts } from './drafts';

test('keeps a draft for its user while others sign in', () => {
  const drafts = new Drafts<string>();
  drafts.keep('sally', 'Accounts/1', 'typed');
  expect(drafts.take('max', 'Accounts/1')).toBeUndefined();
  drafts.keep('max', 'Accounts/1', 'other');
  expect(drafts.take('sally', 'Accounts/1')).toBe('typed');
  expect(drafts.take('sally', 'Accounts/1')).toBeUndefined();
});
