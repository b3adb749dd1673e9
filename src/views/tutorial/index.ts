/*
 * Gives the area its Handlebars templates, all loaded eagerly, and exports the overlay.
 */
import type { Area } from '../../ui/areas/area';
import './tutorial.css';

export { TutorialOverlayView } from './tutorial-overlay-view';

const tutorial: Area = {
  templates: import.meta.glob('./*.hbs', { eager: true, import: 'default' }),
};
export default tutorial;
