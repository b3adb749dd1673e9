import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import type { Plugin } from 'vite';

/** The folder for what a company adds to the app. It isn't a part of the project, so a release never changes it. */
const FOLDER = 'company';
const PAGE = 'page.html';

/** Writes the company's settings and scripts into the page, and copies the files that they use. */
export function addCompanyFiles(): Plugin {
  let folder = FOLDER;
  return {
    name: 'company-files',
    configResolved({ root }) {
      folder = join(root, FOLDER);
    },
    transformIndexHtml: {
      order: 'post',
      handler(page, { path }) {
        const file = join(folder, PAGE);
        if (path !== '/index.html' || !existsSync(file)) return page;
        const [, start = page, end = ''] = page.match(/^(.*)(<\/body>.*)$/s) ?? [];
        return `${start}${readFileSync(file, 'utf8')}${end}`;
      },
    },
    generateBundle() {
      const names = existsSync(folder) ? readdirSync(folder, { recursive: true, encoding: 'utf8' }) : [];
      for (const name of names) {
        const file = join(folder, name);
        if (name === PAGE || !statSync(file).isFile()) continue;
        this.emitFile({ type: 'asset', fileName: `${FOLDER}/${name}`, source: readFileSync(file) });
      }
    },
  };
}
