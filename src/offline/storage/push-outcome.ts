import type { Attributes } from '../../framework/records/model';

/** What the server's answer to a change means for it. */
export type PushOutcome =
  /** The server has the change. The records are as it answered them; a link's own record comes as `owner`. */
  | { kind: 'accepted'; record?: Attributes; owner?: Attributes }
  /** The server's record is newer, or is there already. The change is sent again, with the date of that record. */
  | { kind: 'conflict'; record: Attributes & { id: string; date_modified: string } }
  /** The record is no longer on the server, or one of the two that a link joins. */
  | { kind: 'gone' }
  /** The change stays, in plain sight, until the user does something about it. The message is the server's. */
  | { kind: 'refused'; status: number; message?: string }
  /** The server answers others, but not this one. It is sent again, and the user can see that it waits. */
  | { kind: 'unanswered' }
  /** Nobody knows what came of it: a lost connection, an expired sign-in, a server at work. Sent again as it is. */
  | { kind: 'later' };
