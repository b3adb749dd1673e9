import { app } from '../../framework/app';
import { convertExternalRoute } from './external-routes';
import type { Router } from './router';

declare module '../../framework/app' {
  interface Services {
    routing: Routing;
  }
}

declare module '../../framework/event-hub' {
  interface AppEvents {
    /** The app is about to open its first screen. Extensions can still add routes. */
    'router:start': [router: Router];
    'router:init': [];
  }
}

/** Starts and stops the router. */
export class Routing {
  readonly utils = { convertExternalRoute };

  start(): void {
    const { router } = app;
    app.events.trigger('router:start', router);
    app.events.trigger('router:init');
    router.start();
  }

  // For extensions

  /** Runs after each route. An extension can put its own function here. */
  after(_name: string, _parameters: (string | undefined)[]): void {}

  /** Kept for extensions. They now stop the router directly. */
  stop(): void {
    app.logger.warn(
      '`Core.Routing#stop` method is deprecated since 7.10. Please use `Core.Router#stop` instead.',
    );
    app.router.stop();
  }
}
