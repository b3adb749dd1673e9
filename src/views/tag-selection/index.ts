/*
 * Bundles the tag picker's view with its eagerly loaded templates as one area.
 */
import type { Area } from '../../ui/areas/area';
import { TagSelectionView } from './tag-selection-view';

const tagSelection: Area = {
  views: [{ baseType: 'tag-selection', cmp: TagSelectionView }],
  templates: import.meta.glob('./*.hbs', { eager: true, import: 'default' }),
};
export default tagSelection;
