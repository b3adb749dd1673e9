/*
 * Looks a user up by user name and makes the user who is found the record's assignee once the
 * response arrives.
 */
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';

/** Hands a record over to the user with a user name. */
export function assignToUser(record: TarvoBean, userName: string): void {
  if (!record.has('assigned_user_id') || !record.has('assigned_user_name')) return;
  app.data.createBeanCollection('Users').fetch({
    fields: ['full_name'],
    limit: 1,
    filter: [{ user_name: userName }],
    backgroundSync: true,
    success: ({ models: [user] }) => {
      // An empty result leaves `user` undefined, and the record then keeps its assignee. Setting
      // the same id again is skipped too.
      if (!user || user.id === record.get('assigned_user_id')) return;
      record.set({ assigned_user_id: user.id, assigned_user_name: user.get('full_name') });
    },
    error: () =>
      app.alert.show('server-error', {
        level: 'error',
        title: app.lang.get('ERR_GENERIC_TITLE'),
        messages: app.lang.get('ERR_ASSIGNTO_ACTION'),
      }),
  });
}
