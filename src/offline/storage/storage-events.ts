import type { LogRow } from '../sql/log-row';

declare module '../../framework/event-hub' {
  interface AppEvents {
    /** A change was made on the device and waits to be sent. */
    'offline:tx:create': [event: { txOptions: { txId: string } }];
    /** The server has taken a change. */
    'offline:tx:success': [event: { tx: LogRow }];
    /** The server didn't take a change, for now or for good. */
    'offline:tx:error': [event: { tx: LogRow; errorCode: number }];
    /** The user has taken a change back. */
    'offline:tx:rollback': [event: { tx: LogRow }];
    /** A change no longer waits to be sent: the server has it, or the user has taken it back. */
    'offline:tx:delete': [event: { txOptions: { txId: string } }];
  }
}
