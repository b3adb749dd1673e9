import { app } from '../../framework/app';
import { openDatabase } from '../../plugins/sql-database';
import type { Area } from '../../ui/areas/area';
import { CallerIdStorage } from './caller-id-storage';
import { CallerIdSync } from './caller-id-sync';

export const callerIdStorage = new CallerIdStorage(() =>
  openDatabase({ name: 'caller-id', encrypt: app.config.offline.dbEncryptionEnabled }),
);

export const callerIdSync = new CallerIdSync(callerIdStorage);

/** The code that fetches the names and numbers of callers. */
const callerId: Area = {
  start: () => app.augment('callerIdStorage', callerIdStorage),
};
export default callerId;
