import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';

declare module '../../framework/app' {
  interface Services {
    docuSign: DocuSign;
  }
}

export interface DocuSignSettings {
  /** "show" lets the user select the signers. */
  recipientSelection?: unknown;
}

interface Knowledge {
  /** The user's account at the signing service, as the server describes it. */
  account?: unknown;
  settings?: DocuSignSettings;
}

/** The server's connection to the e-signature service. Caches the result until the user signs out. */
export class DocuSign {
  #known: Knowledge = {};

  init(): void {
    // A late response for the previous user goes into the object that is dropped here.
    app.events.on('app:logout', () => {
      this.#known = {};
    });
  }

  /** Whether the user has an account at the service. Without one, every call asks the server again. */
  async isConnected(): Promise<boolean> {
    const known = this.#known;
    known.account ||= await app.api.callAsync('read', buildAddress('checkEAPM'));
    return Boolean(known.account);
  }

  async readSettings(): Promise<DocuSignSettings> {
    const known = this.#known;
    known.settings ??= membersOf(await app.api.callAsync('read', buildAddress('getGlobalConfig')));
    return known.settings;
  }
}

export function buildAddress(endpoint: string, params?: Record<string, unknown>): string {
  return app.api.buildURL('DocuSign', endpoint, null, params);
}
