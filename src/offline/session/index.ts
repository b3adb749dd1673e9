import { app } from '../../framework/app';
import { OFFLINE_READ_ABORTED_ERROR } from '../requests/failures';

export { openOfflineSession } from './offline-session';

/** The main code of offline mode: storage, requests and synchronization. */
const offline = {
  start() {
    app.error.statusCodes[OFFLINE_READ_ABORTED_ERROR] = (_error, record) => {
      if (record instanceof Object) Object.assign(record, { dataFetched: true });
    };
  },
};
export default offline;
