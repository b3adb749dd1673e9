import { app } from '../../framework/app';

/** Nothing works without a new sign-in, which finds out again which version of the interface the server has. */
export function returnToLogin(): void {
  app.loginManager.resetRestVersion();
  app.router.login();
}
