import type { QueryParams } from '../../framework/api/record-requests';
import type { Offset } from '../../framework/records/offsets';

/** Members of a request's parameters that are for the device alone. */
export interface RequestWishes {
  /** Answer from the device, and leave the server alone. */
  skipServerSync?: boolean;
  /** Ask the server alone. */
  skipOfflineRead?: boolean;
  /** Take a record from the device only when the server can't be asked: the device may know it in part. */
  isServerFirst?: boolean;
  /** Don't keep what the server answers. */
  skipOfflineSave?: boolean;
  /** Write on the device, whether there is a connection or not. */
  deferSync?: boolean;
  /** Where the server's next page starts, when the list has heard of it. */
  serverNextOffset?: Offset;
  /** Gets each page that the server sends. */
  serverSyncSuccess?(page: ServerPage): void;
}

export interface ServerPage {
  records?: Record<string, unknown>[];
  next_offset?: Offset;
}

/** Parts the parameters into what the server gets and what the device is to know. */
export function takeWishes(parameters: QueryParams = {}): { wishes: RequestWishes; query: QueryParams } {
  const {
    skipServerSync,
    skipOfflineRead,
    isServerFirst,
    skipOfflineSave,
    deferSync,
    serverNextOffset,
    serverSyncSuccess,
    ...query
    // The app's own code puts them there.
  } = parameters as QueryParams & RequestWishes;
  return {
    wishes: {
      skipServerSync,
      // A filter by tags can't be answered here.
      skipOfflineRead: Boolean(skipOfflineRead || query.tagFilters),
      isServerFirst,
      skipOfflineSave,
      deferSync,
      serverNextOffset,
      serverSyncSuccess,
    },
    query,
  };
}

/** Names in a list, or in a text between commas. */
export function toNames(names: unknown): string[] {
  if (Array.isArray(names)) return names.map(String);
  return typeof names === 'string' && names ? names.split(',') : [];
}
