/*
 * Runs one table of URLs, texts, headers and bodies through both functions, which must hide the
 * same values.
 */
import { expect, test } from 'vitest';
import { maskSecrets, toMaskedJson } from './mask-secrets';

// A secret in a URL ends at "&" or "#", and one in JSON only at a quote that isn't escaped. Names
// alone don't count: "refresh_token" as the value of `grant_type` stays, and so does an empty
// secret. Text that starts with a brace is parsed and written anew, while the "response:" line is
// masked in place and keeps its spaces.
test.each([
  [
    'https://crm/rest/v10/Notes?oauth_token=s3&fields=name',
    'https://crm/rest/v10/Notes?oauth_token=***&fields=name',
  ],
  ['/file?platform=mobile&download_token=s3#top', '/file?platform=mobile&download_token=***#top'],
  ['grant_type=refresh_token&refresh_token=s3', 'grant_type=refresh_token&refresh_token=***'],
  [
    '{"username":"ann","password":"a\\"s3","platform":"mobile"}',
    '{"username":"ann","password":"***","platform":"mobile"}',
  ],
  [
    'response: {"access_token": "s3", "expires_in": 3600}',
    'response: {"access_token": "***", "expires_in": 3600}',
  ],
  [
    JSON.stringify({ data: JSON.stringify({ password: 'a"s3' }) }),
    JSON.stringify({ data: JSON.stringify({ password: '***' }) }),
  ],
  [
    { 'OAuth-Token': 's3', 'X-Metadata-Hash': 'h1' },
    { 'OAuth-Token': '***', 'X-Metadata-Hash': 'h1' },
  ],
  [
    { requests: [{ url: '/Notes?OAuth-Token=s3', data: { old_password: 's3', new_password: 's3' } }] },
    { requests: [{ url: '/Notes?OAuth-Token=***', data: { old_password: '***', new_password: '***' } }] },
  ],
  [
    { token: 's3', password_to_verify: 's3', client_secret: '' },
    { token: '***', password_to_verify: '***', client_secret: '' },
  ],
  ['The token is 5 days old, next_offset=20', 'The token is 5 days old, next_offset=20'],
])('prints %j as %j', (value, printed) => {
  expect(maskSecrets(value)).toEqual(printed);
  // Wrapping the value also tests texts and objects as members. Comparing the JSON text checks the
  // order of members, which `toEqual` ignores.
  expect(toMaskedJson({ value })).toBe(JSON.stringify({ value: printed }));
});
