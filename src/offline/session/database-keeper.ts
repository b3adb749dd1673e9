import { logError } from '../../app/logger';
import { readSetting } from '../../app/stores/general-settings';
import { isOnline } from '../../app/utils/connection';
import { app } from '../../framework/app';
import { stripHttpPrefix } from '../../framework/utils/urls';
import type { OfflineLayers } from '../offline-layers';
import { isForUser } from '../requests/failures';
import { judgeError } from '../sync/judge-answer';

/** Milliseconds that the user waits for changes to be sent. */
const PATIENCE = 10_000;

/**
 * Decides when the records on the device may be deleted. Unsent changes are only lost with the consent of the user who
 * made them, or of the next user who signs in. That user isn't shown what the changes are.
 */
export class DatabaseKeeper {
  readonly #layers: Pick<OfflineLayers, 'storage' | 'push'>;
  /** The user keeps what can still be read of damaged records. */
  #isDamageAccepted = false;

  constructor(layers: Pick<OfflineLayers, 'storage' | 'push'>) {
    this.#layers = layers;
  }

  /** Called before the user signs out. Returns false if changes can't be sent and the user decides to stay. */
  async confirmSignOut(): Promise<boolean> {
    await this.send();
    const count = ((await this.#count()) ?? 0) - this.#layers.push.acceptedCount;
    if (count <= 0) return true;
    const label = count === 1 ? 'LBL_OFFLINE_UNSENT_CHANGE_SIGN_OUT' : 'LBL_OFFLINE_UNSENT_CHANGES_SIGN_OUT';
    return app.dialogs.showConfirm(app.lang.get(label, undefined, { count }), {
      buttonLabels: [app.lang.get('LBL_OFFLINE_STAY'), app.lang.get('LBL_OFFLINE_SIGN_OUT')],
      isDestructive: true,
    });
  }

  /**
   * Deletes the data of another user or server after a sign-in. Returns false if the new user decides to keep the changes in
   * it.
   */
  async takeOver(): Promise<boolean> {
    const { setup } = this.#layers.storage;
    const hasChanges = await setup.hasForeignChanges();
    const former = await setup.findFormerAddress();
    const drafts = former ? await findDrafts(former) : undefined;
    if (!hasChanges && !drafts) return true;
    if (former && (await isStillThatServer(former))) {
      await setup.followServer();
      await drafts?.followServer(former).catch(logError);
      return true;
    }
    if (!hasChanges) return true;
    const isAgreed = await app.dialogs.showConfirm(app.lang.get('LBL_OFFLINE_FOREIGN_CHANGES'), {
      action: app.lang.get('LBL_OFFLINE_SIGN_IN'),
      isDestructive: true,
    });
    return isAgreed && setup.drop({ withChanges: true });
  }

  /** Asks once whether the user gives up damaged records with their unsent changes. */
  async confirmLoss(): Promise<boolean> {
    if (this.#isDamageAccepted) return false;
    const isAgreed = await app.dialogs.showConfirm(app.lang.get('LBL_OFFLINE_DAMAGED'), {
      action: app.lang.get('LBL_OFFLINE_START_OVER'),
      isDestructive: true,
    });
    this.#isDamageAccepted = !isAgreed;
    return isAgreed;
  }

  /** Whether there are unsent changes. If they can't be counted, assume that there are some. */
  async hasUnsentChanges(): Promise<boolean> {
    return (await this.#count()) !== 0;
  }

  /** Sends the changes that can be sent now. */
  async send(): Promise<void> {
    if (!isOnline() || !(await this.hasUnsentChanges())) return;
    this.#layers.storage.log.endRests();
    const patience = new Promise((resolve) => setTimeout(resolve, PATIENCE));
    await Promise.race([this.#push(), patience]);
  }

  /** A failed change ends the run, but the user is about to lose the other changes, so don't wait for the next one. */
  async #push(): Promise<void> {
    let isFailed = false;
    do {
      isFailed = await this.#layers.push.syncNow().then(
        () => false,
        (error) => judgeError(error).kind === 'failed' && !isForUser(error),
      );
    } while (isFailed);
  }

  #count(): Promise<number | undefined> {
    return this.#layers.storage.setup.countChanges().catch(() => undefined);
  }
}

/** Returns the drafts on the device if the user has some for the server's former address. */
async function findDrafts(former: string): Promise<typeof app.drafts> {
  if (!readSetting('hasDrafts')) return undefined;
  try {
    await app.areas.load('forms');
    return (await app.drafts?.hasAt(former)) ? app.drafts : undefined;
  } catch (error) {
    logError('Failed to look for drafts. ', error);
    return undefined;
  }
}

/** Only the user knows whether the server has moved. A copy for tests must not get their changes. */
function isStillThatServer(former: string): Promise<boolean> {
  const addresses = { former, present: stripHttpPrefix(app.config.siteUrl) };
  return app.dialogs.showConfirm(app.lang.get('LBL_OFFLINE_SERVER_MOVED', undefined, addresses), {
    buttonLabels: [app.lang.get('LBL_OFFLINE_LEAVE_BEHIND'), app.lang.get('LBL_OFFLINE_TAKE_ALONG')],
  });
}
