import { expect, test } from 'vitest';
import { createConfig } from '../../app/config/config';
import { app } from '../../framework/app';
import { Drafts } from './drafts';

test('keeps a draft for its user while others sign in, here or at a server with the same ids', () => {
  app.config = createConfig();
  const drafts = new Drafts<string>();
  drafts.keep('sally', 'Accounts/1', 'typed');
  expect(drafts.take('max', 'Accounts/1')).toBeUndefined();
  drafts.keep('max', 'Accounts/1', 'other');
  const { siteUrl } = app.config;
  app.config.siteUrl = 'https://other.example';
  expect(drafts.take('sally', 'Accounts/1')).toBeUndefined();
  app.config.siteUrl = siteUrl;
  expect(drafts.take('sally', 'Accounts/1')).toBe('typed');
  expect(drafts.take('sally', 'Accounts/1')).toBeUndefined();
});
