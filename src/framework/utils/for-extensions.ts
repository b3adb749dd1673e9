import { setCookie } from './browser';
import * as functions from './index';

/** The framework's functions, exposed for extensions. The app's own code imports them. */
export const utils = { ...functions, cookie: { setCookie } };

declare module '../app' {
  interface Services {
    utils: typeof utils & {
      /** Can override the route of a module, record and action. */
      customBuildRoute?: (module: unknown, id?: string, action?: string) => string | undefined;
    };
  }
}
