import { app } from '../../framework/app';

/**
 * Opens the login screen. Signing in again also detects the server's current REST version. Until then, nobody is signed in:
 * the server may refuse the old tokens, and links wait.
 */
export function returnToLogin(): void {
  app.api.resetAuth();
  app.loginManager.resetRestVersion();
  app.router.login();
}
