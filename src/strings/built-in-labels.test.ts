import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { keptLabels } from './built-in-labels';

const SOURCE = join(import.meta.dirname, '..');
const CODE = /(?<!\.test)\.(ts|hbs)$/;
/** Members of a class can have such a name, too. */
const LABEL_KEY = /(?<!readonly |this\.)\b(?:LBL|ERR|ERROR|LNK|TPL|WARN)_[A-Z0-9_]+/g;

const known = [...keptLabels.app_strings, ...keptLabels.mod_strings];

/** A key that ends in "_" is the first part of several, put together while the app runs. */
function isKnown(key: string): boolean {
  return key.endsWith('_') ? known.some((label) => label.startsWith(key)) : known.includes(key);
}

it('knows every label that the code names, as its own or as one of the server', () => {
  const files = readdirSync(SOURCE, { recursive: true, encoding: 'utf8' }).filter((path) => CODE.test(path));
  const unknown = files.flatMap((path) => {
    const keys = readFileSync(join(SOURCE, path), 'utf8').match(LABEL_KEY) ?? [];
    return keys.filter((key) => !isKnown(key)).map((key) => `${path}: ${key}`);
  });
  expect(unknown).toEqual([]);
});
