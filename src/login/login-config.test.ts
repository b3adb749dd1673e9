import { describe, expect, it } from 'vitest';
import { completeConfig, getConfigId, type LoginConfig, normalizeServerUrl } from './login-config';

const SITE = 'https://crm.example';

describe('the id of a configuration', () => {
  // Stored configurations are found by these numbers again.
  it.each<[string, Partial<LoginConfig>]>([['0', {}]])('is %s', (id, config) =>
    expect(getConfigId(config)).toBe(id),
  );
});

describe('a server address', () => {
  it.each([
    [' crm.example/ ', true, 'https://crm.example'],
    ['crm.example/', false, 'http://crm.example'],
    ['http://crm.example', true, 'https://crm.example'],
    ['https://crm.example///', false, 'https://crm.example'],
    ['no-ssl://crm.example/crm/', true, 'http://crm.example/crm'],
  ])('typed as %j with secure connections %s is %s', (typed, useHttps, address) => {
    expect(normalizeServerUrl(typed, useHttps)).toBe(address);
  });
});
