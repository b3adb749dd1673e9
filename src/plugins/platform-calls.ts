/** What every phone can be asked, beside the app's own plugins. */
export interface PlatformCalls {
  ActionSheet: {
    /** Answers the number of the button from 1; the cancel button comes last. */
    show(options: {
      title: string;
      buttonLabels: string[];
      addCancelButtonWithLabel: string;
      androidEnableCancelButton: boolean;
    }): number | string;
  };
  App: {
    exit(): void;
  };
  BarcodeScanner: {
    scan(options?: Record<string, unknown>): unknown;
    encode(type: string, data: string): unknown;
  };
  Clipboard: {
    copy(text: string): void;
  };
  Database: {
    /** Opens a database, a new one when there is none of this name. */
    open(options: DatabaseOptions): { canEncrypt: boolean };
    /** Runs the statements in one transaction and answers the rows of each. */
    transaction(database: string, statements: SqlStatement[]): SqlRow[][];
    encrypt(database: string): void;
  };
  Device: {
    getInfo(): { uuid: string; version: string };
  };
  /** Buttons are numbered from 1 in the order of their labels. */
  Dialogs: {
    alert(message: string, title: string, buttonLabel: string): void;
    confirm(message: string, title: string, buttonLabels: string[], isDestructive?: boolean): number;
    prompt(
      message: string,
      title: string,
      buttonLabels: string[],
      defaultText: string,
      /** 1 is plain text, 3 a password. */
      inputStyle: number,
    ): { buttonIndex: number; input1: string };
  };
  EmailComposer: {
    show(
      subject: string,
      body: string,
      recipients: string,
      copies: string,
      blindCopies: string,
      isHtml: boolean,
      attachmentPath?: string,
    ): void;
  };
  FileSystem: {
    getRoot(): string;
    read(folder: string, name: string): StoredFile & { binary: ArrayBuffer };
    write(folder: string, name: string, content: Blob): StoredFile;
    remove(folder: string, name: string): void;
    list(folder: string): StoredFile[];
  };
  InAppBrowser: {
    /** Answers when the page is closed. */
    showWebPage(url: string, options: PageOptions): string | undefined;
    /** Forgets what pages have stored there, such as who is signed in. */
    clearStorage(isAborted?: boolean): void;
  };
  Keychain: {
    /** Fails when there is no such entry. */
    getForKey(key: string, service: string): string;
    setForKey(key: string, value: string, service: string): void;
    removeForKey(key: string, service: string): void;
  };
  NetworkActivity: {
    start(): void;
    stop(): void;
  };
  StatusBar: {
    setStyle(backgroundColor: string, content: 'light' | 'dark'): void;
  };
}

/** How the browser over the app shows a page, and what the page is for. */
export interface PageOptions {
  /** The way on to the phone's own browser. */
  showBtnSafari: boolean;
  showBtnRefresh?: boolean;
  showBtnBack?: boolean;
  showBtnForward?: boolean;
  showAddressLabel?: boolean;
  noCache?: boolean;
  isPersistent?: boolean;
  /** The server's address, for a page of the server on which users sign in or out. */
  korvelServerUrl?: string;
  /** The browser calls `externalLoginComplete` with the tokens at the end, and closes the page after that. */
  ssoLogin?: true;
  /** The page closes by itself. */
  ssoLogout?: true;
  /**
   * An identity service leads the user to `idmAuthRedirectUri` at the end. There the browser closes the page, and
   * answers the whole address.
   */
  idmLogin?: true;
  idmAuthRedirectUri?: string;
  state?: string;
}

export interface PlatformListeners {
  Network: {
    /** Tells the kind of connection now and whenever it changes. */
    watch(): ConnectionType;
  };
}

export type ConnectionType = 'unknown' | 'none' | 'wifi' | 'cellular' | 'ethernet';

export interface DatabaseOptions {
  name: string;
  encrypt?: boolean;
  forceEncryption?: boolean;
  native?: boolean;
  /** Has the phone work on the database beside the page. */
  bgType?: 1;
}

export type SqlValue = string | number | null;

export interface SqlStatement {
  sql: string;
  /** Values for the question marks of the text, in order. */
  params?: SqlValue[];
}

export type SqlRow = Record<string, SqlValue>;

/** A file of the app with its three addresses. */
export interface StoredFile {
  name: string;
  uri: string;
  url: string;
  internalUri: string;
}
