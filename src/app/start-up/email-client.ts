import { app } from '../../framework/app';

/** What opens when the user writes an e-mail: as chosen on this device, else as on the server. */
export function getUserEmailClient(): string | undefined {
  const chosen = app.settingsStore.getSetting({ store: 'settings', name: 'emailClient' });
  return chosen ?? Object(app.user.getPreference('email_client_preference')).type;
}
