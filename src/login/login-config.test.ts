/*
 * Pins two functions of the login configuration with tables of fixed results: the id, a hash of
 * server, sign-in method and user name, and the address that `normalizeServerUrl` builds from
 * typed text.
 */
import { describe, expect, it } from 'vitest';
import { getConfigId, type LoginConfig, normalizeServerUrl } from './login-config';

describe('the id of a configuration', () => {
  const sally = { siteUrl: 'https://crm.example', isIdm: false, isSSO: false, loginName: 'sally' };

  // Stored configurations are looked up by these ids, so they must never change.
  it.each<[string, Partial<LoginConfig>]>([
    ['388062830', sally],
    ['957578323', { ...sally, loginName: 'jdoe' }],
    ['1939616425', { ...sally, isIdm: true }],
    ['1318431387', { ...sally, isIdm: undefined }],
    ['731728155', { isSSO: false }],
  ])('is %s for %j', (id, config) => expect(getConfigId(config)).toBe(id));
});

describe('a server address', () => {
  it.each([
    [' crm.example/ ', true, 'https://crm.example'],
    ['crm.example/', false, 'http://crm.example'],
    ['http://crm.example', true, 'https://crm.example'],
    ['Https://crm.example///', false, 'https://crm.example'],
    ['no-ssl://crm.example/crm/', true, 'http://crm.example/crm'],
    ['http://', true, ''],
    ['crm.example/~sally@home', true, 'https://crm.example/~sally@home'],
    ['crm.example@evil.example', true, ''],
    ['https:///crm.example:443@evil.example', true, ''],
  ])('%j, with secure connections %s, is %s', (typed, useHttps, address) => {
    expect(normalizeServerUrl(typed, useHttps)).toBe(address);
  });
});
