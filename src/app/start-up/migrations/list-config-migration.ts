import { mapValues } from 'lodash-es';
import { app } from '../../../framework/app';
import { membersOf } from '../../../framework/utils/members';
import type { Migration } from './migration-manager';

const STORE = 'listSettings';
const OLD_MEMBERS = ['panels', 'fields', '_hash', 'isSavedByUser'];

/** Older versions stored whole field definitions for lists. Now only the names of the fields are stored. */
export const listConfigMigration: Migration = {
  START_VERSION: '56',
  NAME: 'listConfigMigration',

  async start() {
    const settings = app.settingsStore.getCachedItem(STORE);
    const [first] = Object.values(settings);
    if (!first || 'list' in membersOf(first)) return;
    try {
      app.settingsStore.setSetting({ store: STORE, name: mapValues(settings, convert) });
    } catch (error) {
      // Incomplete settings would break the lists. Without any, the lists return to their defaults.
      app.settingsStore.cleanStore({ store: STORE });
      throw error;
    }
  },
};

function convert(config: unknown): object {
  const members = membersOf(config);
  const isComplete = OLD_MEMBERS.every((name) => Object.hasOwn(members, name));
  const { panels, fields, _hash, isSavedByUser } = members;
  if (!isComplete || !Array.isArray(fields)) throw new Error('The settings of a list are incomplete');
  return { list: { panels, fields: fields.map(({ name }) => ({ name })), isSavedByUser }, _hash };
}
