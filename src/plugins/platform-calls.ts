/** The functions that every phone has, apart from the app's own plugins. */
export interface PlatformCalls {
  ActionSheet: {
    /** Answers the number of the button, counted from 1. The cancel button comes last. */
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
    /** Opens a database, and creates it if it doesn't exist. */
    open(options: DatabaseOptions): { canEncrypt: boolean };
    /** Runs the statements in one transaction, and answers the rows of each. */
    transaction(database: string, statements: SqlStatement[]): SqlRow[][];
    encrypt(database: string): void;
  };
  Device: {
    getInfo(): { uuid: string; version: string };
  };
  /** Buttons are numbered from 1 in the order of their labels. */
  Dialogs: {
    alert(message: string, title: string, buttonLabel: string): void;
    confirm(
      message: string,
      title: string,
      buttonLabels: string[],
      isDestructive?: boolean,
      /** The button that loses nothing, which is to have the focus. 0 if there is none. */
      safeButton?: number,
    ): number;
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
    /** Deletes the data that pages have stored in this browser, such as sign-ins. */
    clearStorage(isAborted?: boolean): void;
  };
  Keychain: {
    /** Fails if the entry doesn't exist. */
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

/** How the browser over the app shows a page, and the purpose of the page. */
export interface PageOptions {
  /** Shows the button that opens the phone's own browser. */
  showBtnSafari: boolean;
  showBtnRefresh?: boolean;
  showBtnBack?: boolean;
  showBtnForward?: boolean;
  showAddressLabel?: boolean;
  noCache?: boolean;
  isPersistent?: boolean;
  /** Sent with the request for the page, as the header "OAuth-Token". */
  oauthToken?: string | null;
  /** The server's address, for the server's own sign-in and sign-out pages. */
  korvelServerUrl?: string;
  /** After the sign-in, the browser calls `externalLoginComplete` with the tokens and closes the page. */
  ssoLogin?: true;
  /** The page closes by itself. */
  ssoLogout?: true;
  /**
   * An identity service redirects the user to `idmAuthRedirectUri` at the end. The browser then closes the page and
   * answers the whole address.
   */
  idmLogin?: true;
  idmAuthRedirectUri?: string;
  state?: string;
}

export interface PlatformListeners {
  Network: {
    /** Reports the type of connection now and after every change. */
    watch(): ConnectionType;
  };
}

export type ConnectionType = 'unknown' | 'none' | 'wifi' | 'cellular' | 'ethernet';

export interface DatabaseOptions {
  name: string;
  /** The database is encrypted. An older one may not be yet; `encrypt` then encrypts it in place. */
  encrypt?: boolean;
  forceEncryption?: boolean;
  native?: boolean;
  /** Lets the phone run the database in the background. */
  bgType?: 1;
}

export type SqlValue = string | number | null;

export interface SqlStatement {
  sql: string;
  /** Values for the question marks in the statement, in order. */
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
