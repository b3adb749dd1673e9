import { app } from '../../framework/app';

/**
 * Opens the login screen. Signing in again also detects the server's current REST version. Until then, nobody is signed in,
 * so links wait. But a single refused request doesn't prove that the tokens are invalid. Without a network, they are the
 * only way back into the app after a restart.
 */
export function returnToLogin(): void {
  app.api.pauseSession();
  app.loginManager.resetRestVersion();
  app.router.login();
}
