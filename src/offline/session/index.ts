import { app } from '../../framework/app';
import { OFFLINE_READ_ABORTED_ERROR } from '../requests/failures';
import { AddedSyncExecutor } from '../sync/added-executors';

export { openOfflineSession } from './offline-session';

/** The main code of offline mode: storage, requests and synchronization. */
const offline = {
  start() {
    Object.assign(app.offline ?? {}, { SyncExecutor: AddedSyncExecutor });
    app.error.statusCodes[OFFLINE_READ_ABORTED_ERROR] = (_error, record) => {
      if (record instanceof Object) Object.assign(record, { dataFetched: true });
    };
  },
};
export default offline;
