import type { HttpError } from '../../framework/api/http-error';
import { ErrorService } from '../../framework/errors/error-service';

declare module '../../framework/errors/error-service' {
  interface Errors extends TarvoErrorService {}
}

/** Tells the user what went wrong with a request, and leads back to the sign-in when the session is over. */
export class TarvoErrorService extends ErrorService {
  /** Single sign-on isn't set up on the server. */
  handleExternalLoginNotAvailable(): void {}

  /** Leaves for the page that leads to the full website. */
  handleNotSupportedPlatform(): void {}

  /** Whether the user may not see what was asked for, or it is gone. */
  isAccessError(error: HttpError): boolean {
    return error.status === 403 || error.status === 404;
  }
}
