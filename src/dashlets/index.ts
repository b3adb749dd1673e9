import './dashboard/dashboard.css';
import './base/dashlet.css';
import type { Area } from '../ui/areas/area';
import { DashletView } from './base/dashlet-view';
import { DashboardView } from './dashboard/dashboard-view';

/** What extensions build their own dashlets on. */
export { DashletView };

/** Dashboards, and a view for every type of dashlet. */
const dashlets: Area = {
  views: [{ baseType: 'dashboard', cmp: DashboardView }],
  templates: import.meta.glob('./**/*.hbs', { eager: true, import: 'default' }),
};
export default dashlets;
