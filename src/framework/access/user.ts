import { pick, pickBy } from 'lodash-es';
import { HttpError } from '../api/http-error';
import type { RequestCallbacks, RequestMethod, RequestOptions } from '../api/record-requests';
import { app } from '../app';
import { INCOMPLETE_HASH } from '../metadata/metadata-cache';
import { type Attributes, Model } from '../records/model';
import type { AccessMap } from './access-map';
import { LastState } from './last-state';

declare module '../app' {
  interface Services {
    user: User;
  }
}

/** What the server tells about the current user. */
export interface UserAttributes extends Attributes {
  user_name?: string;
  full_name?: string;
  module_list?: string[];
  acl?: AccessMap;
  preferences?: UserPreferences;
  cookie_consent?: boolean;
  /** Tells the server which preferences the app has. */
  _hash?: string;
}

export interface UserPreferences {
  language?: string;
  datepref?: string;
  timepref?: string;
  decimal_separator?: string;
  number_grouping_separator?: string;
  decimal_precision?: number | string;
  default_locale_name_format?: string;
  currency_id?: string;
  currency_iso?: string;
  currency_name?: string;
  currency_rate?: number | string;
  currency_show_preferred?: boolean;
  currency_symbol?: string;
  [name: string]: unknown;
}

/** Requests carry the hash before the user is loaded, so it's cached. */
const HASH_KEY = 'userpref:hash';

const CURRENCY_PREFERENCES = [
  'currency_id',
  'currency_iso',
  'currency_name',
  'currency_rate',
  'currency_show_preferred',
  'currency_symbol',
] as const;

export type UserCurrency = Pick<UserPreferences, (typeof CURRENCY_PREFERENCES)[number]>;

/** Called with the error if the request failed, otherwise with nothing and the server's answer. */
export type UserCallback = (error?: unknown, answer?: unknown) => void;

/** The current user, with preferences, rights and the remembered state of the screens. */
export class User extends Model<UserAttributes> {
  declare lastState: LastState;

  override preinitialize(): void {
    this.lastState = new LastState();
  }

  init(): void {
    app.events.on('app:logout', this.#onLogout, this);
  }

  /** Reads the user from the server and asks for consent to cookies where that's required. */
  load(callback?: UserCallback): void {
    const onEnd: UserCallback = (error) =>
      error ? callback?.(error) : this.#agreeOnCookies(callback).catch((failure) => callback?.(failure));
    app.api.me('read', undefined, undefined, this.#takeUser(onEnd));
  }

  /** Changes the user on the server and applies the answer. */
  update(method: RequestMethod, data: object, callback?: UserCallback, options?: RequestOptions): void {
    if (!app.api.isAuthenticated()) callback?.();
    else app.api.me(method, data, undefined, this.#takeUser(callback), options);
  }

  /** Changes the user's language on the server and in the app. */
  updateLanguage(language: string, callback?: UserCallback): void {
    this.#updateInSync({ preferred_language: language }, (error) => {
      if (!error) app.lang.updateLanguage(language);
      callback?.(error);
    });
  }

  updatePreferences(preferences: UserPreferences, callback?: UserCallback): void {
    if (!app.api.isAuthenticated()) {
      callback?.();
      return;
    }
    const takeAnswer = ({ _hash, ...answer }: UserPreferences & Pick<UserAttributes, '_hash'> = {}) => {
      // Fields that are empty in the answer keep their value until the user is loaded again.
      const changes = pickBy(pick(answer, Object.keys(preferences)));
      this.#take({ _hash, preferences: { ...this.get('preferences'), ...changes } });
    };
    const url = app.api.buildURL('me', 'preferences');
    app.api.call('update', url, preferences, report(callback, takeAnswer));
  }

  getLanguage(): string | undefined {
    const language = this.getPreference('language') || app.cache.get('lang');
    return language ? String(language) : undefined;
  }

  getAcls(): AccessMap {
    return this.get('acl') ?? {};
  }

  getPreference<Name extends keyof UserPreferences & string>(name: Name): UserPreferences[Name] {
    return this.get('preferences')?.[name];
  }

  #takeUser(callback?: UserCallback): RequestCallbacks {
    return report(callback, (answer?: { current_user?: UserAttributes }) => {
      if (answer?.current_user) this.#take(answer.current_user);
    });
  }

  /** Applies what the server says about the user, and keeps it for the next start. */
  #take(values: UserAttributes): void {
    const _hash = this.#needsSync(values) ? INCOMPLETE_HASH : values._hash;
    if (_hash) app.cache.set(HASH_KEY, _hash);
    this.set(pickBy({ ...values, _hash }, (value) => value !== undefined));
    // Otherwise the end of the sync does this, once the metadata is there too.
    if (!app.isSynced) return;
    app.hacks.hackModuleList();
    app.hacks.hackAcls();
    app.userCache.saveUser();
  }

  /**
   * The user may have chosen another language on another device. Its labels only come with a sync, for which the server
   * asks as long as it gets another hash.
   */
  #needsSync({ preferences }: UserAttributes): boolean {
    if (!app.isSynced) return false;
    const language = preferences?.language ?? this.getPreference('language');
    return language !== this.getPreference('language') || this.get('_hash') === INCOMPLETE_HASH;
  }

  /** Some customers may only set cookies after the user has agreed. The app asks once per server and user name. */
  async #agreeOnCookies(callback?: UserCallback): Promise<void> {
    const consent = app.config.askCookieConsent ? app.cookieConsent : undefined;
    const login = { serverUrl: app.config.siteUrl, userName: this.get('user_name') ?? '' };
    if (!consent || consent.checkCookieConsent(login)) {
      callback?.();
    } else if (await consent.askCookieConsent()) {
      consent.setConsentForCookies(login);
      this.#updateInSync({ cookie_consent: true }, callback);
    } else {
      callback?.(Object.assign(new Error('Cookie consent denied'), { code: 'cookie_error' }));
    }
  }

  /** While the app syncs, its metadata may be out of date, or another user's. The server would refuse its hash. */
  #updateInSync(data: object, callback?: UserCallback): void {
    this.update('update', data, callback, { skipMetadataHash: true });
  }

  #onLogout(clear?: boolean | string | number): void {
    app.cache.cut(HASH_KEY);
    if (clear === true || Number(clear) === 1) this.clear({ silent: true });
  }

  /** Changes a preference on this device only. */
  setPreference(name: string, value: unknown): void {
    this.set({ preferences: { ...this.get('preferences'), [name]: value } });
  }

  // For extensions

  updateProfile(data: object, callback?: UserCallback): void {
    this.update('update', data, callback);
  }

  /** Reads the formats and languages that the server supports. */
  loadLocale(callback: UserCallback): void {
    app.api.call('read', app.api.buildURL('locale'), undefined, report(callback));
  }

  /** The user's currency preferences. */
  getCurrency(): UserCurrency {
    return pick(this.get('preferences') ?? {}, CURRENCY_PREFERENCES);
  }
}

/**
 * Request callbacks that all call the one given callback. Failures are shown to the user first. An answer for somebody who is no
 * longer signed in counts as aborted.
 */
function report<Answer>(callback?: UserCallback, takeAnswer?: (answer: Answer) => void): RequestCallbacks {
  const { session } = app.api;
  return {
    success(answer: Answer) {
      if (app.api.session !== session) {
        callback?.(new HttpError({}, 'abort', 'abort'));
        return;
      }
      takeAnswer?.(answer);
      callback?.(undefined, answer);
    },
    error(error) {
      app.error.handleHttpError(error);
      callback?.(error);
    },
  };
}
