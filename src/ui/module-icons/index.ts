import 'virtual:module-icons.css';
import type { Area } from '../areas/area';

/** The icons that administrators can choose for their modules, beside those that the app itself shows. */
const moduleIcons: Area = {};
export default moduleIcons;
