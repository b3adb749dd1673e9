import type { Area } from '../../ui/areas/area';

export { getAvailableApps } from './available-apps';
export { getUrlFromNavScheme } from './map-address';
export { openAddress } from './open-address';

/** The external apps that show addresses and routes. */
const navigationApps: Area = {};
export default navigationApps;
