import type { Area } from '../../ui/areas/area';
import './rating.css';

export { RatingActionSheetView } from './rating-action-sheet-view';

/** The question how the user likes the app. */
const rating: Area = {
  templates: import.meta.glob('./*.hbs', { eager: true, import: 'default' }),
};
export default rating;
