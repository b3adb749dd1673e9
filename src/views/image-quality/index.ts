import './image-quality.css';
import type { Area } from '../../ui/areas/area';
import { ImageQualitySelectorView } from './image-quality-selector-view';

const imageQuality: Area = {
  views: [{ baseType: 'image-quality-selector', cmp: ImageQualitySelectorView }],
  templates: import.meta.glob('./*.hbs', { eager: true, import: 'default' }),
};
export default imageQuality;
