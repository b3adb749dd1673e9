import { readFileSync } from 'node:fs';
import type { Plugin } from 'vite';

/** The list of other people's work in the app, with their licences. */
export const LICENSES = 'license.md';

/** Vite only lists the packages of the page's scripts. These are its fonts, its icons, and a part of a worker. */
const OTHERS = [
  '@fontsource-variable/inter',
  '@fontsource-variable/open-sans',
  'libheif-js',
  'lucide-static',
];

/** Adds them to the list. */
export function completeLicenses(): Plugin {
  return {
    name: 'complete-licenses',
    enforce: 'post',
    generateBundle: {
      order: 'post',
      handler(_options, bundle) {
        const list = bundle[LICENSES];
        if (list?.type !== 'asset') this.error(`The build has no ${LICENSES}.`);
        list.source = [list.source, ...OTHERS.map(describe)].join('\n');
      },
    },
  };
}

function describe(name: string): string {
  const read = (file: string) => readFileSync(`node_modules/${name}/${file}`, 'utf8');
  const { version, license } = JSON.parse(read('package.json'));
  return `## ${name} - ${version} (${license})\n\n${read('LICENSE').trim()}\n`;
}
