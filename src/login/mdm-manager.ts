import { isNil, pick } from 'lodash-es';
import { logError } from '../app/logger';
import { app } from '../framework/app';
import type { ManagedConfig } from '../plugins/native-calls';

declare module '../framework/app' {
  interface Services {
    mdmManager: MdmManager;
  }
}

declare global {
  interface DocumentEventMap {
    managedConfigChange: Event & ManagedConfig;
  }
}

const LOGIN_VALUES = ['loginName', 'serverUrl', 'ssoOption', 'showUrl', 'useHttps'] as const;

/**
 * Applies the settings of a company's profile for its phones: server, user name, and whether users may sign in with a
 * fingerprint or face.
 */
export class MdmManager {
  init(): void {
    document.addEventListener('managedConfigChange', (event) => {
      this.onManagedConfigChange(event).catch(logError);
    });
    app.deviceServices.startMobileDeviceManagement({ isMdmServiceEnabled: true });
  }

  /** Doesn't change settings that the profile leaves out. */
  async onManagedConfigChange(values: ManagedConfig = {}): Promise<void> {
    const { loginTouchId } = values;
    if (!isNil(loginTouchId) && loginTouchId !== '') {
      app.localSecurityManager.configureLocalSecurity({ touchIdForLoginEnabled: Number(loginTouchId) === 1 });
    }
    const isAboutLogin = LOGIN_VALUES.some((name) => name in values);
    await app.loginManager.followProfile(isAboutLogin ? pick(values, LOGIN_VALUES) : undefined);
  }
}
