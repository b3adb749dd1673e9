import 'virtual:module-icons.css';
import type { Area } from '../areas/area';

/** The icons that administrators can choose for their modules, in addition to the app's own. */
const moduleIcons: Area = {};
export default moduleIcons;
