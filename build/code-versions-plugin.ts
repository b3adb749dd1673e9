import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Plugin } from 'vite';

const SOURCES = join(import.meta.dirname, '../src');

/** The folders that decide what the app stores on the phone, by the name under which their version is imported. */
const FOLDERS: Record<string, string[]> = {
  'virtual:metadata-version': ['framework/metadata', 'strings'],
  'virtual:tables-version': ['framework/metadata', 'offline/sql'],
};

/**
 * Provides versions of parts of the code, which change with their sources. An updated app learns from them that another
 * version has stored what is on the phone.
 */
export function codeVersions(): Plugin {
  return {
    name: 'code-versions',
    resolveId: (id) => (id in FOLDERS ? `\0${id}` : undefined),
    load(id) {
      const files = FOLDERS[id.slice(1)]?.flatMap(listSources);
      if (!files) return undefined;
      const hash = createHash('sha256');
      for (const file of files) {
        this.addWatchFile(file);
        hash.update(readFileSync(file));
      }
      return `export default '${hash.digest('hex').slice(0, 16)}';`;
    },
  };
}

function listSources(folder: string): string[] {
  const path = join(SOURCES, folder);
  const names = readdirSync(path, { recursive: true, encoding: 'utf8' });
  return names
    .filter((name) => /(?<!\.test)\.ts$/.test(name))
    .sort()
    .map((name) => join(path, name));
}
