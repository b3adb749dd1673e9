declare module '../app' {
  interface Services {
    lang: Language;
  }
}

export type TextDirection = 'ltr' | 'rtl';

/** What a label's placeholders are filled from: named values, a list for numbered ones, or a single value. */
export type LabelContext = Record<string, unknown> | readonly unknown[] | string | number;

export interface ModuleNameOptions {
  plural?: boolean;
  /** Shown when the server names no such module; the module's key when not given. */
  defaultValue?: string;
}

/** The labels and lists of texts in the user's language. */
export class Language {
  direction: TextDirection = 'ltr';

  /** The text of a label: the module's, else the app's, else the key itself. */
  get(key: string, _module?: string, _context?: LabelContext): string {
    return key;
  }

  /** An application label, or nothing. */
  getAppString(_key: string, _context?: LabelContext): string | undefined {
    return undefined;
  }

  getAppStrings(): Record<string, string> {
    return {};
  }

  /** A label of a module, or nothing. */
  getModString(_key: string, _module: string, _context?: LabelContext): string | undefined {
    return undefined;
  }

  getModStrings(_module: string): Record<string, string> {
    return {};
  }

  /** The texts of a list by key; empty for an unknown list. */
  getAppListStrings(_name: string): Record<string, string> {
    return {};
  }

  /** The keys of a list in the order in which they are offered. */
  getAppListKeys(_name: string): string[] {
    return [];
  }

  /** The name under which a module is shown. */
  getModuleName(module: string, options: ModuleNameOptions = {}): string {
    return options.defaultValue ?? module;
  }

  /** The language of the labels in force, or nothing before one is set. */
  getLanguage(): string | undefined {
    return undefined;
  }

  setCurrentLanguage(_language: string): void {}

  getDefaultLanguage(): string | undefined {
    return undefined;
  }

  setDefaultLanguage(_language: string): void {}

  /** Keeps the language that the server has accepted; its labels come with the next sync. */
  updateLanguage(_language: string): void {}

  /** Switches the app to another language and loads its labels. */
  setLanguage(_language: string, _callback?: (error?: unknown) => void): void {}
}
