import type { LogRow } from '../sql/log-row';

declare module '../../framework/event-hub' {
  interface AppEvents {
    /** A change was made on the device and waits to be sent. */
    'offline:tx:create': [event: { txOptions: { txId: string } }];
    /** The server has accepted a change. */
    'offline:tx:success': [event: { tx: LogRow }];
    /** The server hasn't accepted a change, for now or for good. */
    'offline:tx:error': [event: { tx: LogRow; errorCode: number }];
    /** The user has undone a change. */
    'offline:tx:rollback': [event: { tx: LogRow }];
    /** A change no longer waits: it was sent or undone. */
    'offline:tx:delete': [event: { txOptions: { txId: string } }];
  }
}
