import { app } from '../../framework/app';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { InnerListView } from '../list/inner-list-view';

/** Shows the selected records on the map, up to its maximum. They stay selected if their places could not be loaded. */
export async function showOnMap(list: InnerListView, collection: BeanCollection): Promise<void> {
  const num = app.config.korvelMaps.maxCollectionLength;
  if (collection.length > num) {
    const messages = app.lang.get('LBL_MAPS_MAX_COLLECTION_LENGTH', undefined, { num });
    app.alert.show('maps_max_length', { level: 'info', messages, autoClose: true });
    return;
  }
  try {
    if (!(await app.tarvo.maps.openMap({ collection }, 'map'))) return;
  } catch {
    const messages = app.lang.get('LBL_ERR_SHOW_ON_MAP');
    app.alert.show('show_on_map', { level: 'error', messages, autoClose: false, closeable: true });
  }
  list.trigger('multiselect:toggle', false);
}
