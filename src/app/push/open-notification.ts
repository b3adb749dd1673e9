import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';

const RECORD_TYPES = ['record_assigned', 'user_mentioned'];

/** Opens the record of a notification. Its data comes from outside, so only records of known modules are opened. */
export function openNotification(data: unknown): void {
  const { notification_type, module_name, record_id } = membersOf(data);
  const module = String(module_name ?? '');
  if (!RECORD_TYPES.includes(String(notification_type)) || !record_id || !app.metadata.getModule(module))
    return;
  const url = app.router.buildRoute(module, encodeURIComponent(String(record_id)));
  const isMention = notification_type === 'user_mentioned';
  app.controller.openFromOutside({ url, ...(isMention && { data: { onAfterShow: missCommentLog } }) });
}

interface ShownView {
  _stringType?: string;
  getDisplayFields?(): { type?: string }[];
}

/** Users are mentioned in comments. Explains why the record's screen shows none if it has no comment log. */
function missCommentLog(view: ShownView): Promise<boolean> | undefined {
  if (view._stringType !== 'record-summary') return undefined;
  const hasLog = view.getDisplayFields?.().some(({ type }) => type === 'commentlog');
  if (!hasLog) app.dialogs.showAlert(app.lang.get('LBL_NOTIFICATIONS_COMMENTLOG_MISSING'));
  return Promise.resolve(true);
}
