import { ApiError } from './api-error.ts';

/** The names that a path can contain. A name that isn't in the pattern is an empty text. */
export interface PathNames {
  module: string;
  id: string;
  link: string;
  relatedId: string;
  field: string;
  fileId: string;
  language: string;
}

/** One endpoint. `:id` in the path matches one segment, and the handler gets its text under that name. */
export type Route<Handler> = [method: 'GET' | 'POST' | 'PUT' | 'DELETE', path: string, handler: Handler];

export interface Match<Handler> {
  handler: Handler;
  names: PathNames;
}

/** The first row that matches the method and path. */
export function findRoute<Handler>(
  routes: Route<Handler>[],
  method: string,
  path: string,
): Match<Handler> | undefined {
  const segments = path.split('/').map(decode);
  for (const [routeMethod, pattern, handler] of routes) {
    if (routeMethod !== method) continue;
    const names = matchSegments(pattern.split('/'), segments);
    if (names) return { handler, names };
  }
  return undefined;
}

function matchSegments(pattern: string[], segments: string[]): PathNames | undefined {
  if (pattern.length !== segments.length) return undefined;
  const names: Record<string, string> = {};
  for (const [index, part] of pattern.entries()) {
    const segment = segments[index] ?? '';
    if (part.startsWith(':')) {
      if (segment === '') return undefined;
      names[part.slice(1)] = segment;
    } else if (part !== segment) return undefined;
  }
  return {
    module: '',
    id: '',
    link: '',
    relatedId: '',
    field: '',
    fileId: '',
    language: '',
    ...names,
  };
}

function decode(segment: string): string {
  try {
    return decodeURIComponent(segment);
  } catch {
    throw new ApiError('invalid_request', 'The address cannot be read');
  }
}
