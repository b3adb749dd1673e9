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

/** Follows what a company sets for its phones: the server, the user name, and signing in by a finger or a face. */
export class MdmManager {
  init(): void {
    document.addEventListener('managedConfigChange', (event) => {
      this.onManagedConfigChange(event).catch(logError);
    });
    app.deviceServices.startMobileDeviceManagement({ isMdmServiceEnabled: true });
  }

  /** Leaves alone what the profile doesn't name. */
  async onManagedConfigChange(values: ManagedConfig = {}): Promise<void> {
    const { loginTouchId } = values;
    if (!isNil(loginTouchId) && loginTouchId !== '') {
      app.localSecurityManager.configureLocalSecurity({ touchIdForLoginEnabled: Number(loginTouchId) === 1 });
    }
    const isAboutLogin = LOGIN_VALUES.some((name) => name in values);
    await app.loginManager.followProfile(isAboutLogin ? pick(values, LOGIN_VALUES) : undefined);
  }
}
