import { app } from '../app';
import { toPairs } from '../metadata/list-pairs';
import { lookUp } from '../metadata/look-up';
import type { ListStrings } from '../metadata/metadata-types';
import { fillPlaceholders, type LabelContext } from './fill-placeholders';

declare module '../app' {
  interface Services {
    lang: Language;
  }
}

export type { LabelContext };
export type TextDirection = 'ltr' | 'rtl';

export interface ModuleNameOptions {
  plural?: boolean;
  /** Returned if the server has no name for the module. Defaults to the module's key. */
  defaultValue?: string;
}

/** The labels and option lists in the user's language. */
export class Language {
  /** The values of `direction`, for extensions. */
  readonly DIRECTION_LTR = 'ltr';
  readonly DIRECTION_RTL = 'rtl';
  #current?: string;
  #default?: string;
  #direction: TextDirection = 'ltr';

  /** The text of a label: the module's, or the app's, or the key itself. */
  get(key: string, module?: string, context?: LabelContext): string {
    const text = (module && this.getModString(key, module)) || this.getAppString(key) || key;
    return fill(String(text || ''), context);
  }

  /** An application label, or undefined. */
  getAppString(key: string, context?: LabelContext): string | undefined {
    return fill(lookUp(this.getAppStrings(), key), context);
  }

  getAppStrings(): Record<string, string> {
    return app.metadata.getStrings('app_strings');
  }

  /** A module's label, or undefined. */
  getModString(key: string, module: string, context?: LabelContext): string | undefined {
    return fill(lookUp(this.getModStrings(module), key), context);
  }

  getModStrings(module: string): Record<string, string> {
    return lookUp(app.metadata.getStrings('mod_strings'), module) ?? {};
  }

  /** The texts of an option list by key. Empty for an unknown list. Call `getAppListKeys` for their order. */
  getAppListStrings(name: string): Record<string, string> {
    const list = findList(name);
    return Array.isArray(list) ? Object.fromEntries(toPairs(list)) : list;
  }

  /** The keys of an option list in display order. */
  getAppListKeys(name: string): string[] {
    return toPairs(findList(name)).map(([key]) => key);
  }

  /** The display name of a module. */
  getModuleName(module: string, { plural = false, defaultValue = module }: ModuleNameOptions = {}): string {
    const name = plural
      ? lookUp(this.getAppListStrings('moduleList'), module) || this.getModString('LBL_MODULE_NAME', module)
      : lookUp(this.getAppListStrings('moduleListSingular'), module) ||
        this.getModString('LBL_MODULE_NAME_SINGULAR', module) ||
        lookUp(this.getAppListStrings('moduleList'), module);
    return name || defaultValue;
  }

  /** The language of the current labels, or undefined before it is set. */
  getLanguage(): string | undefined {
    return this.#current;
  }

  setCurrentLanguage(language: string): void {
    this.#current = language;
    app.date.locale(language);
  }

  setDefaultLanguage(language: string): void {
    this.#default = language;
  }

  /** Stores the language that the server has accepted for the user. The next sync loads its labels. */
  updateLanguage(language: string): void {
    app.cache.set('lang', language);
  }

  /** Changes the app's language: tells the server, then loads the labels. */
  setLanguage(language: string, callback?: (error?: unknown) => void): void {
    const done = (error?: unknown) => {
      if (!error) app.trigger('app:locale:change');
      callback?.(error);
    };
    app.sync({ language, forceRefresh: true, callback: done });
  }

  get direction(): TextDirection {
    return this.#direction;
  }

  set direction(direction: TextDirection) {
    if (direction === this.#direction) return;
    this.#direction = direction;
    app.trigger('lang:direction:change');
  }

  // For extensions

  /** The server's default language, for users whose language the server doesn't have. */
  getDefaultLanguage(): string | undefined {
    return this.#default;
  }
}

function fill(text: string, context?: LabelContext): string;
function fill(text?: string, context?: LabelContext): string | undefined;
function fill(text?: string, context?: LabelContext): string | undefined {
  return text && context !== undefined ? fillPlaceholders(text, context) : text;
}

function findList(name: string): ListStrings {
  return lookUp(app.metadata.getStrings('app_list_strings'), name) ?? {};
}
