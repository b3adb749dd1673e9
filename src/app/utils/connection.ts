import { app } from '../../framework/app';

/**
 * Returns whether requests can reach the server. False if there is no connection or the user has chosen to work
 * offline.
 */
export function isOnline(): boolean {
  return !['unknown', 'none'].includes(app.network.type) && !app.offline?.explicitlyOffline;
}

/** Tells the user that the action needs a connection. */
export function showOnlineOperationWarning(alertKey = 'record-action'): void {
  app.alert.show(alertKey, {
    level: 'warning',
    messages: app.lang.get('LBL_OPERATION_NOT_AVAILABLE_OFFLINE'),
    autoClose: true,
  });
}

/** Returns whether there is a connection. If not, tells the user that the action needs one. */
export function checkConnection(alertKey?: string): boolean {
  if (isOnline()) return true;
  showOnlineOperationWarning(alertKey);
  return false;
}

/** Returns the CSS class for the color of the offline status. */
export function getOfflineStatusClass(): string {
  const { status, State } = app.offline ?? {};
  if (status && status.state === State?.ERROR) return 'status-error';
  return status && status.state === State?.WARNING ? 'status-warning' : 'status-success';
}

/** Returns whether this is a build for testers. */
export function isTestBuild(): boolean {
  return ['e2e', 'debug', 'qa'].includes(app.config.scheme);
}

/** Returns whether this user tests the app with simulated request errors. */
export function isErrorEmulationEnabled(): boolean {
  const { enabled, user } = app.config.errorEmulation;
  return enabled && app.user.get('user_name') === user.toLowerCase();
}
