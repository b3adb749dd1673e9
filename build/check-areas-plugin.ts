import { readdirSync } from 'node:fs';
import { resolve } from 'node:path';
import { dirname } from 'node:path/posix';
import { gzipSync } from 'node:zlib';
import { normalizePath, type Plugin, type Rollup } from 'vite';

/** The limit for the code that a phone loads before it can show anything, in compressed bytes. */
const LIMIT = 350_000;

/**
 * Fails the build when the start-up script is too large or contains code that should load later, and when no area loads
 * a template or a style.
 */
export function checkAreas(): Plugin {
  return {
    name: 'check-areas',
    generateBundle(_options, bundle) {
      const modules = [...this.getModuleIds()];
      const script = findStartUpChunks(Object.values(bundle).filter((file) => file.type === 'chunk'));

      const table = normalizePath(resolve('src/areas.ts'));
      const folders = this.getModuleInfo(table)?.dynamicallyImportedIds.map((index) => `${dirname(index)}/`);
      const strays = script
        .flatMap((chunk) => chunk.moduleIds)
        .filter((id) => folders?.some((folder) => id.startsWith(folder)));
      if (strays.length) this.error(`The start-up script imports from an area:\n${strays.join('\n')}`);

      const missing = findTemplatesAndStyles().filter((file) => !modules.includes(file));
      if (missing.length) this.error(`No area brings these files:\n${missing.join('\n')}`);

      const size = script.reduce((sum, { code }) => sum + gzipSync(code).length, 0);
      const text = `The start-up script has ${Math.round(size / 1000)} kB, compressed, of ${LIMIT / 1000}.`;
      if (size > LIMIT) this.error(`${text} Make an area of what the first screen does without.`);
      this.info(text);
    },
  };
}

/** The page's script, with the chunks that it needs to start. */
function findStartUpChunks(chunks: Rollup.OutputChunk[]): Rollup.OutputChunk[] {
  const found = new Set(chunks.filter(({ isEntry }) => isEntry));
  for (const { imports } of found) {
    for (const chunk of chunks) if (imports.includes(chunk.fileName)) found.add(chunk);
  }
  return [...found];
}

/** The styles of the screens. */
function findTemplatesAndStyles(): string[] {
  const files = readdirSync('src', { recursive: true, encoding: 'utf8' });
  return files
    .filter((file) => /^(views|dashlets)\b.*\.(hbs|css)$/.test(file))
    .map((file) => normalizePath(resolve('src', file)));
}
