import { app } from '../../framework/app';

/** Whether requests can reach the server: there is a connection, and the user hasn't chosen to work without. */
export function isOnline(): boolean {
  return !['unknown', 'none'].includes(app.network.type) && !app.offline?.explicitlyOffline;
}

/** Parameters for reading values out of a record. The device may know it in part: it answers when the server can't. */
export function askServerFirst(): Record<string, boolean> {
  return app.offlineEnabled ? { isServerFirst: true } : {};
}

/** Tells the user that what they want takes a connection. */
export function showOnlineOperationWarning(alertKey = 'record-action'): void {
  app.alert.show(alertKey, {
    level: 'warning',
    messages: app.lang.get('LBL_OPERATION_NOT_AVAILABLE_OFFLINE'),
    autoClose: true,
  });
}

/** Whether there is a connection for what the user wants. They are told when there is none. */
export function checkConnection(alertKey?: string): boolean {
  if (isOnline()) return true;
  showOnlineOperationWarning(alertKey);
  return false;
}

/** The class that colours the status of the records on the device. */
export function getOfflineStatusClass(): string {
  const { status, State } = app.offline ?? {};
  if (status && status.state === State?.ERROR) return 'status-error';
  return status && status.state === State?.WARNING ? 'status-warning' : 'status-success';
}

/** Whether the app was built for people who test it. */
export function isTestBuild(): boolean {
  return ['e2e', 'debug', 'qa'].includes(app.config.scheme);
}

/** Whether this user tests the app by making requests fail. */
export function isErrorEmulationEnabled(): boolean {
  const { enabled, user } = app.config.errorEmulation;
  return enabled && app.user.get('user_name') === user.toLowerCase();
}
