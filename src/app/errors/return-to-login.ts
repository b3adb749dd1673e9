import { app } from '../../framework/app';

/** Opens the login screen. Signing in again also detects the server's current REST version. */
export function returnToLogin(): void {
  app.loginManager.resetRestVersion();
  app.router.login();
}
