import { ApiError } from './api-error.ts';

/** What a path can name; a name that the pattern lacks is the empty text. */
export interface PathNames {
  module: string;
  id: string;
  link: string;
  relatedId: string;
  field: string;
  fileId: string;
  language: string;
}

/** One endpoint: `:id` in the path stands for one segment, whose text the handler finds under that name. */
export type Route<Handler> = [method: 'GET' | 'POST' | 'PUT' | 'DELETE', path: string, handler: Handler];

export interface Match<Handler> {
  handler: Handler;
  names: PathNames;
}

/** The first row whose method and path fit. */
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
