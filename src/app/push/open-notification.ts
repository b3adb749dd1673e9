import { app } from '../../framework/app';
import type { Context } from '../../framework/records/context';
import { membersOf } from '../../framework/utils/members';

const RECORD_TYPES = ['record_assigned', 'user_mentioned'];

/** Opens the record of a notification. If the app lacks its module, the user is told so, as after a link. */
export function openNotification(data: unknown): void {
  const { notification_type, module_name, record_id } = membersOf(data);
  if (!RECORD_TYPES.includes(String(notification_type)) || !module_name || !record_id) return;
  // The data comes from outside.
  const [module, id] = [module_name, record_id].map((part) => encodeURIComponent(String(part)));
  const url = app.router.buildRoute(module, id);
  const isMention = notification_type === 'user_mentioned';
  app.controller.openFromOutside({ url, ...(isMention && { data: { onAfterShow: openCommentLog } }) });
}

interface ShownView {
  _stringType?: string;
  context: Context;
  getDisplayFields?(): { type?: string }[];
}

/** Users are mentioned in comments. Shows all of them, or explains why the record's screen has none. */
function openCommentLog(view: ShownView): Promise<boolean> | undefined {
  if (view._stringType !== 'record-summary') return undefined;
  const hasLog = view.getDisplayFields?.().some(({ type }) => type === 'commentlog');
  if (hasLog) view.context.set({ isCommentLogOpen: true });
  else app.dialogs.showAlert(app.lang.get('LBL_NOTIFICATIONS_COMMENTLOG_MISSING'));
  return Promise.resolve(true);
}
