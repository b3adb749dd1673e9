import { escapeRegExp } from 'lodash-es';
import { pathInApi } from '../dispatch.ts';
import { ApiError } from '../http/api-error.ts';
import { bodyMembers } from '../http/api-request.ts';

/** A deliberate fault, for testing how clients handle it. */
export interface Fault {
  method?: string;
  /** Path behind `/rest/v<version>/`; `*` matches any text. */
  path: string;
  /** The version of the REST interface, such as "11_20"; all by default. A newer server may no longer know an old one. */
  version?: string;
  /** The number of requests that it affects; all by default. */
  times?: number;
  /** Milliseconds to wait before anything else happens. */
  delay?: number;
  /** Replaces the endpoint's answer. A text body is sent as an HTML page, like the error page of a proxy. */
  status?: number;
  body?: unknown;
  /** Cuts the connection: before the request is read, or after it was processed, so that only the answer is lost. */
  drop?: 'before' | 'after';
  /** Never answers, and keeps the connection open. */
  silent?: boolean;
  /** Milliseconds between the ten pieces in which the answer arrives. After a very long pause, the rest never comes. */
  pause?: number;
}

const CHECKS: Record<keyof Fault, (value: unknown) => boolean> = {
  method: (value) => typeof value === 'string',
  path: (value) => typeof value === 'string',
  version: (value) => typeof value === 'string',
  times: (value) => Number.isInteger(value) && Number(value) > 0,
  delay: (value) => typeof value === 'number' && value >= 0,
  status: (value) => Number.isInteger(value) && Number(value) >= 200 && Number(value) < 600,
  body: () => true,
  drop: (value) => value === 'before' || value === 'after',
  silent: (value) => typeof value === 'boolean',
  pause: (value) => typeof value === 'number' && value >= 0,
};

/** The active faults. */
export class Faults {
  #waiting: Fault[] = [];

  add(fault: Fault): void {
    this.#waiting.push({ ...fault });
  }

  clear(): void {
    this.#waiting = [];
  }

  /** Returns the fault for a request, whose path starts with `/rest/`; the oldest one comes first. */
  meet(method: string, path: string): Fault | undefined {
    const fault = this.#waiting.find((candidate) => fits(candidate, method, path));
    if (fault?.times !== undefined) {
      fault.times -= 1;
      if (fault.times === 0) this.#waiting = this.#waiting.filter((other) => other !== fault);
    }
    return fault;
  }
}

/** Validates a fault from JSON. */
export function readFault(body: unknown): Fault {
  const members = bodyMembers(body);
  for (const [name, value] of Object.entries(members)) {
    const isKnown = Object.hasOwn(CHECKS, name);
    if (!isKnown || !CHECKS[name as keyof Fault](value)) {
      throw new ApiError('invalid_parameter', `A fault cannot have this ${name}`);
    }
  }
  if (members.path === undefined) throw new ApiError('missing_parameter', 'A fault needs a path');
  // All members were checked above.
  return members as unknown as Fault;
}

function fits({ method, path, version }: Fault, requestMethod: string, requestPath: string): boolean {
  const pattern = path.split('*').map(escapeRegExp).join('.*');
  const isOfVersion = !version || requestPath.startsWith(`/rest/v${version}/`);
  const isOfMethod = !method || method === requestMethod;
  return isOfVersion && isOfMethod && new RegExp(`^${pattern}$`).test(pathInApi(requestPath));
}
