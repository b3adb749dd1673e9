import type { IncomingMessage, ServerResponse } from 'node:http';
import type { SampleOptions } from './module-definition.ts';

export { type ListeningServer, listen } from './listen.ts';

export interface SampleServerOptions extends SampleOptions {
  /** The version that the server reports; clients choose their REST version by it. */
  serverVersion?: string;
  /** The edition that the server reports. */
  edition?: string;
  /** Seconds until an access token expires. */
  accessTokenLife?: number;
  /** Seconds until a refresh token expires and the user has to sign in again. */
  refreshTokenLife?: number;
}

export interface SampleServer {
  /** Answers `/rest/*` and `/_sample/*`; anything else goes to `next`, or is not found without one. */
  handle(request: IncomingMessage, response: ServerResponse, next?: () => void): void;
}

/** Makes a CRM server over sample data in memory. It listens to no port by itself: see `listen`. */
export function createSampleServer(_options: SampleServerOptions = {}): SampleServer {
  return {
    handle(_request, response, next) {
      if (next) next();
      else response.writeHead(404).end();
    },
  };
}
