import type { Area } from '../../ui/areas/area';

export { deleteSelected } from './delete-selected';
export { exportSelected } from './export-selected';
export { mailSelected } from './mail-selected';
export { dropOutdated, selectAll } from './select-all';
export { showOnMap } from './show-on-map';

/** The actions for all selected records of a list. */
const manyRecords: Area = {};
export default manyRecords;
