import type { Attributes } from '../../framework/records/model';
import type { StoredRecord } from './offline-storage';

/** Fields that the user may no longer edit, or with files that the server doesn't take. The message says why. */
export interface RefusedFields {
  fields: string[];
  /** The ids of the refused files. The server has the others of their list. */
  files?: string[];
  status: number;
  message?: string;
  code?: string;
}

/** The version of a record that the server has after somebody else has changed it. */
export type NewerRecord = Attributes & { id: string; date_modified: string };

/** What the server's answer to a change means for it. */
export type PushOutcome =
  /**
   * The server has accepted the change. `record` and `owner` are from its answer; `owner` is the record that has the
   * link. The refused fields weren't sent: they stay in the list of failed changes. `isEarlier` tells that it has accepted an
   * earlier attempt, so others may have changed the record since.
   */
  | {
      kind: 'accepted';
      record?: Attributes;
      owner?: Attributes;
      refused?: RefusedFields;
      isEarlier?: boolean;
    }
  /**
   * The server has a newer version of the record, or has the record already. Send the change again with that version's
   * date, but not the uploaded files, which have arrived with an earlier attempt.
   */
  | { kind: 'conflict'; record: NewerRecord; uploaded?: string[] }
  /**
   * The device didn't know all former values of the change, and has asked for the whole record. Send the change on top of
   * it.
   */
  | { kind: 'compared'; record: NewerRecord; uploaded?: string[] }
  /**
   * That version has other values in the same fields, so the change waits until the user decides. `unseen` names these fields
   * if the device didn't know them all.
   */
  | { kind: 'contested'; record: NewerRecord; unseen?: string[] }
  /** The user prefers the server's version to their own changes of the record, or of some of its fields. */
  | { kind: 'given up'; record: Attributes; fields?: string[] }
  /** The record was deleted on the server, or one of the two linked records was: the `owner` if it is given. */
  | { kind: 'gone'; owner?: StoredRecord }
  /** An earlier attempt has created the record, and somebody has deleted it since. */
  | { kind: 'deleted' }
  /** The change stays in the list of failed changes until the user deals with it. The message and the code are the server's. */
  | { kind: 'failed'; status: number; message?: string; code?: string }
  /** The server answers other requests, but not this one. It is sent again, and the user can see that it waits. */
  | { kind: 'unanswered'; isUnsent?: boolean }
  /** The upload of a file got no answer. It is sent again less and less often, and the user can see why it waits. */
  | { kind: 'resting'; isUnsent?: boolean }
  /** The device can't read a file of the change. It is sent again with the file, and the user can see that it waits. */
  | { kind: 'unreadable' }
  /**
   * The result is unknown: a lost connection, an expired sign-in, a server in maintenance. Send it again unchanged. `isUnsent`
   * tells that this attempt certainly hasn't changed anything.
   */
  | { kind: 'later'; isUnsent?: boolean };
