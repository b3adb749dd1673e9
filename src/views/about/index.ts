import type { Area } from '../../ui/areas/area';
import { AboutView } from './about-view';
import './about.css';

const about: Area = {
  views: [{ baseType: 'about', cmp: AboutView }],
  templates: import.meta.glob('./*.hbs', { eager: true, import: 'default' }),
};
export default about;
