import { app } from '../../framework/app';
import { convertExternalRoute } from './external-routes';

declare module '../../framework/app' {
  interface Services {
    routing: Routing;
  }
}

/** Starts and stops the router. */
export class Routing {
  readonly utils = { convertExternalRoute };

  start(): void {
    app.router.start();
  }

  /** Kept for extensions. They now stop the router directly. */
  stop(): void {
    app.logger.warn(
      '`Core.Routing#stop` method is deprecated since 7.10. Please use `Core.Router#stop` instead.',
    );
    app.router.stop();
  }
}
