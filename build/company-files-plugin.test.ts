import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'vite';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { addCompanyFiles } from './company-files-plugin.ts';

const SETTINGS =
  '<script type="application/json" id="settings">{ "siteUrl": "https://a.example/$&" }</script>';

let root: string;
const write = (name: string, text: string) => writeFileSync(join(root, name), text);
const read = (name: string) => readFileSync(join(root, 'dist', name), 'utf8');
const release = (text: string) => {
  write('index.html', `<!doctype html><html><body><p>${text}</p></body></html>`);
  return build({ root, configFile: false, logLevel: 'error', plugins: [addCompanyFiles()] });
};

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'release-'));
});
afterEach(() => rmSync(root, { recursive: true }));

test("a company's settings and scripts survive the next release", async () => {
  await release('First');
  expect(read('index.html')).not.toContain('settings');
  mkdirSync(join(root, 'company', 'img'), { recursive: true });
  write('company/page.html', SETTINGS);
  write('company/img/logo.svg', '<svg/>');
  for (const text of ['Second', 'Third']) {
    await release(text);
    expect(read('index.html')).toContain(`<p>${text}</p>`);
    expect(read('index.html')).toContain(SETTINGS);
    expect(read('company/img/logo.svg')).toBe('<svg/>');
  }
});
