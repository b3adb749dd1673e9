/*
 * Checks that a kept value is only returned to the same user at the same server, and only once.
 */
import { expect, test } from 'vitest';
import { app } from '../../framework/app';
import { createConfig } from '../config/config';
import { PerUser } from './per-user';

test('keeps a value for its user while others sign in, here or at a server with the same ids', () => {
  app.config = createConfig();
  const drafts = new PerUser<string>();
  drafts.keep('sally', 'Accounts/1', 'typed');
  // Both users use the same name, so only the user's part of the key separates their values.
  expect(drafts.take('max', 'Accounts/1')).toBeUndefined();
  drafts.keep('max', 'Accounts/1', 'other');
  const { siteUrl } = app.config;
  app.config.siteUrl = 'https://other.example';
  expect(drafts.take('sally', 'Accounts/1')).toBeUndefined();
  app.config.siteUrl = siteUrl;
  expect(drafts.take('sally', 'Accounts/1')).toBe('typed');
  expect(drafts.take('sally', 'Accounts/1')).toBeUndefined();
});
