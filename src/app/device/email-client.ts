import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';

/** What opens when the user writes an e-mail: as chosen on this device, else as on the server. */
export function getUserEmailClient(): string | undefined {
  const chosen = app.settingsStore.getSetting({ store: 'settings', name: 'emailClient' });
  const { type } = membersOf(app.user.getPreference('email_client_preference'));
  return chosen ?? (type ? String(type) : undefined);
}
