import { isOnline } from '../../app/utils/connection';
import { app } from '../../framework/app';
import type { OfflineLayers } from '../offline-layers';

/** Milliseconds that the user waits for changes to be sent. */
const PATIENCE = 10_000;

/**
 * Decides when the records on the device may go. Changes that wait to be sent are lost only when somebody has agreed:
 * the user who has made them, or the next one to sign in, who doesn't learn what they are.
 */
export class DatabaseKeeper {
  readonly #layers: Pick<OfflineLayers, 'storage' | 'push'>;

  constructor(layers: Pick<OfflineLayers, 'storage' | 'push'>) {
    this.#layers = layers;
  }

  /** The user wants to sign out. False when they stay, because changes could not be sent. */
  async confirmSignOut(): Promise<boolean> {
    await this.send();
    const count = await this.#count();
    if (!count) return true;
    const label = count === 1 ? 'LBL_OFFLINE_UNSENT_CHANGE_SIGN_OUT' : 'LBL_OFFLINE_UNSENT_CHANGES_SIGN_OUT';
    return app.dialogs.showConfirm(app.lang.get(label, undefined, { count }), {
      buttonLabels: [app.lang.get('LBL_OFFLINE_STAY'), app.lang.get('LBL_OFFLINE_SIGN_OUT')],
      isDestructive: true,
    });
  }

  /** Makes room for the user who has signed in. False when they leave the changes of another one alone. */
  async takeOver(): Promise<boolean> {
    const { setup } = this.#layers.storage;
    if (!(await setup.hasForeignChanges())) return true;
    const isAgreed = await app.dialogs.showConfirm(app.lang.get('LBL_OFFLINE_FOREIGN_CHANGES'), {
      action: app.lang.get('LBL_OFFLINE_SIGN_IN'),
      isDestructive: true,
    });
    return isAgreed && setup.drop({ withChanges: true });
  }

  /** Whether changes wait that the server doesn't have. When nobody can tell, there may be some. */
  async hasUnsentChanges(): Promise<boolean> {
    return (await this.#count()) !== 0;
  }

  /** Sends what can be sent now. */
  async send(): Promise<void> {
    if (!isOnline() || !(await this.hasUnsentChanges())) return;
    const patience = new Promise((resolve) => setTimeout(resolve, PATIENCE));
    await Promise.race([this.#layers.push.syncNow().catch(() => {}), patience]);
  }

  #count(): Promise<number | undefined> {
    return this.#layers.storage.setup.countChanges().catch(() => undefined);
  }
}
