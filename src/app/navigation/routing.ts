import { convertExternalRoute } from './external-routes';

declare module '../../framework/app' {
  interface Services {
    routing: Routing;
  }
}

/** Starts the router. */
export class Routing {
  readonly utils = { convertExternalRoute };

  start(): void {}

  stop(): void {}
}
