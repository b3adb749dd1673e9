/*
 * Checks how addresses are rewritten for the local proxy. Each row gives an address and its
 * expected result, and a row without a third value uses the prefix that has no secret folder.
 */
import { beforeEach, expect, test } from 'vitest';
import { app } from '../../framework/app';
import { createConfig } from '../config/config';
import { toProxyAddress } from './local-proxy';

const PREFIX = 'http://localhost:8091/CORS/';
const SECRET_PREFIX = 'http://localhost:8091/4f1c/CORS/';

beforeEach(() => {
  app.config = createConfig();
});

// File addresses lose the prefix's last folder but keep the secret: '..' turns `/4f1c/CORS/` into
// `/4f1c/`, then the path follows.
test.each([
  ['https://crm.example/rest/v10/me', `${PREFIX}https://crm.example/rest/v10/me`],
  ['strings/tarvo.json', `${PREFIX}strings/tarvo.json`],
  [`${PREFIX}https://crm.example/`, `${PREFIX}https://crm.example/`],
  ['file:///var/app/strings.json', 'http://localhost:8091/var/app/strings.json'],
  ['file://strings.json', 'http://localhost:8091/strings.json'],
  ['blob:https://crm.example/1', 'blob:https://crm.example/1'],
  ['', ''],
  ['https://crm.example/', `${SECRET_PREFIX}https://crm.example/`, SECRET_PREFIX],
  ['file:///var/app/strings.json', 'http://localhost:8091/4f1c/var/app/strings.json', SECRET_PREFIX],
])('sends "%s" to the proxy as "%s"', (url, address, prefix = PREFIX) => {
  expect(toProxyAddress(url, prefix)).toBe(address);
});
