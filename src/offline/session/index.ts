import { app } from '../../framework/app';
import { NOBODY_ASKED } from '../requests/failures';

export { openOfflineSession } from './offline-session';

/** The main code of offline mode: storage, requests and synchronization. */
const offline = {
  start() {
    app.error.statusCodes[NOBODY_ASKED] = (_error, record) => {
      if (record instanceof Object) Object.assign(record, { dataFetched: true });
    };
  },
};
export default offline;
