import type { ServerResponse } from 'node:http';
import type { Plugin } from 'vite';

const SOURCE_MAP = '\n//# sourceMappingURL=data:';

/**
 * The browser loads the whole app for each test file, which takes longer than most tests. So it keeps the modules, and gets
 * them without their source maps, which are three times as long: Vitest finds the lines of a failure without them. While it
 * watches the files, modules can change, and developers may want to debug them.
 */
export function lightModules(): Plugin {
  let isWatching = false;
  return {
    name: 'light-modules',
    configureVitest({ vitest }) {
      isWatching = vitest.config.watch;
    },
    configureServer({ middlewares }) {
      middlewares.use((_request, response, next) => {
        if (!isWatching) lighten(response);
        next();
      });
    },
  };
}

function lighten(response: ServerResponse): void {
  const { setHeader, end } = response;
  response.setHeader = (name, value) =>
    setHeader.call(response, name, value === 'no-cache' ? 'max-age=31536000, immutable' : value);
  const endLightly = (content?: unknown, ...others: unknown[]) =>
    Reflect.apply(end, response, [dropSourceMap(content), ...others]);
  Object.assign(response, { end: endLightly });
}

function dropSourceMap(content: unknown): unknown {
  if (typeof content !== 'string') return content;
  const place = content.lastIndexOf(SOURCE_MAP);
  return place < 0 ? content : content.slice(0, place);
}
