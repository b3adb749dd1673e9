import { compact, isEmpty, pickBy } from 'lodash-es';
import { takeFailureText } from '../../app/errors/take-failure-text';
import { NotificationSettings } from '../../app/push/push-notifications';
import type { LeaveQuestion } from '../../app/screens/leave-check';
import { checkConnection } from '../../app/utils/connection';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { StaticView } from '../../ui/static-view';
import { getFirstPanelFields } from '../../ui/view-field-lists';
import { SettingsGuard } from '../drafts/settings-guard';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'notification-settings': typeof NotificationSettingsView;
  }
}

const ALERT = 'notification-settings';

/** The types of notifications. The server's view can leave some out, and change the order and the texts. */
const KINDS = [
  {
    name: 'assignments',
    preference: NotificationSettings.RECORD_ASSIGNED,
    label: 'LBL_NOTIFICATION_ASSIGMENTS',
    description: 'LBL_NOTIFICATION_ASSIGMENTS_DSC',
  },
  {
    name: 'mentions',
    preference: NotificationSettings.USER_MENTIONED,
    label: 'LBL_NOTIFICATION_MENTIONS',
    description: 'LBL_NOTIFICATION_MENTIONS_DSC',
  },
];

/** Lets the user choose the notifications to receive. */
export class NotificationSettingsView extends StaticView {
  override _stringType = 'notification-settings';
  override template = 'notification-settings';
  override className = 'notification-settings scroll';
  #choices: Record<string, boolean> = {};
  readonly #guard = new SettingsGuard(this, () => !isEmpty(this.#changes));

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'change [role=switch]': ({ target }) => {
        this.#choices[target.name] = target.checked;
      },
      ...own,
    });
  }

  get localFields() {
    const supported = app.pushNotifications.getSupportedNotificationsTypes();
    const view = app.metadata.getView('NotificationSettings', 'notificationSettings');
    const fields = view ? getFirstPanelFields(view) : KINDS;
    return fields.flatMap((field) => {
      const kind = KINDS.find(({ name }) => name === field.name);
      if (!kind || !supported.includes(kind.preference)) return [];
      return { ...kind, ...field, enabled: Boolean(app.user.getPreference(kind.preference)) };
    });
  }

  get #changes(): Record<string, boolean> {
    return pickBy(this.#choices, (isOn, name) => isOn !== Boolean(app.user.getPreference(name)));
  }

  onBeforeLeave(question: LeaveQuestion): void {
    this.#guard.answer(question);
  }

  onHeaderSaveClick(): boolean {
    if (checkConnection(ALERT)) this.save();
    return true;
  }

  async save(): Promise<void> {
    const changes = this.#changes;
    this.#guard.isSettled = true;
    if (!isEmpty(changes)) {
      app.syncAlertManager.showSyncAlert('update');
      const isSaved = await app.pushNotifications.saveKorvelSettings(changes).then(
        () => true,
        () => false,
      );
      app.syncAlertManager.hideSyncAlert();
      // A request can fail although the server has saved the changes.
      const reason = takeFailureText();
      if (isSaved) this.#tell('success', app.lang.get('LBL_SAVED'));
      else this.#tell('error', app.lang.get('ERR_SYNC_FAILED'), reason);
    }
    if (!this.disposed) app.controller.goBack();
  }

  #tell(level: 'success' | 'error', ...messages: string[]): void {
    app.alert.show(ALERT, { level, messages: compact(messages), autoClose: true, forceUpdate: true });
  }
}
