import type { QueryParams } from '../../framework/api/record-requests';
import type { Offset } from '../../framework/records/offsets';

/** Request parameters that are meant for the device only. */
export interface RequestWishes {
  /** Answer from the device without asking the server. */
  skipServerSync?: boolean;
  /** Ask only the server. */
  skipOfflineRead?: boolean;
  /**
   * Use the device's answer only if the server can't be reached, since it may be incomplete. A record then has only the
   * values that are known.
   */
  isServerFirst?: boolean;
  /** Don't store the server's answer. */
  skipOfflineSave?: boolean;
  /** Write on the device, even with a connection. */
  deferSync?: boolean;
  /** The offset of the server's next page, if the list knows it. */
  serverNextOffset?: Offset;
  /**
   * The records on show, if the page continues their list. The device may lack some of them, so the server's offset doesn't
   * tell it where to continue.
   */
  shown?: ShownRecords;
  /** Called with each page that the server sends. */
  serverSyncSuccess?(page: ServerPage): void;
}

export interface ShownRecords {
  /** In the order of the list. */
  ids: string[];
  /** The page starts with the last of them. */
  overlap: boolean;
}

export interface ServerPage {
  records?: Record<string, unknown>[];
  next_offset?: Offset;
}

/** Separates the parameters for the server from those for the device. */
export function takeWishes(parameters: QueryParams = {}): { wishes: RequestWishes; query: QueryParams } {
  const {
    skipServerSync,
    skipOfflineRead,
    isServerFirst,
    skipOfflineSave,
    deferSync,
    serverNextOffset,
    shown,
    serverSyncSuccess,
    ...query
    // Only the app's own code sets these.
  } = parameters as QueryParams & RequestWishes;
  return {
    wishes: {
      skipServerSync,
      // The device can't filter by tags.
      skipOfflineRead: Boolean(skipOfflineRead || query.tagFilters),
      isServerFirst,
      skipOfflineSave,
      deferSync,
      serverNextOffset,
      shown,
      serverSyncSuccess,
    },
    query,
  };
}

/** Takes a list of names, or a text with commas between them. */
export function toNames(names: unknown): string[] {
  if (Array.isArray(names)) return names.map(String);
  return typeof names === 'string' && names ? names.split(',') : [];
}
