import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';

/** Returns the user's e-mail client: the one chosen on this device, otherwise the one set on the server. */
export function getUserEmailClient(): string | undefined {
  const chosen = app.settingsStore.getSetting({ store: 'settings', name: 'emailClient' });
  const { type } = membersOf(app.user.getPreference('email_client_preference'));
  return chosen ?? (type ? String(type) : undefined);
}
