import { mapValues } from 'lodash-es';
import { app } from '../../../framework/app';
import { membersOf } from '../../../framework/utils/members';
import type { Migration } from './migration-manager';

const STORE = 'listSettings';
const OLD_MEMBERS = ['panels', 'fields', '_hash', 'isSavedByUser'];

/** Lists used to keep whole field definitions, where now the names of the fields are enough. */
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
      // Lists without settings look as they do at first; half of the old ones would break them.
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
