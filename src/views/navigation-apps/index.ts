import type { Area } from '../../ui/areas/area';

export { getAvailableApps } from './available-apps';
export { openAddress } from './open-address';

/** The apps outside of this one that show addresses and the way there. */
const navigationApps: Area = {};
export default navigationApps;
