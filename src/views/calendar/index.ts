import { app } from '../../framework/app';
import type { Area } from '../../ui/areas/area';
import { CalendarView } from './calendar-view';
import { CalendarDataProvider } from './data/calendar-data-provider';
import './calendar.css';

const calendar: Area = {
  views: [{ baseType: 'list', module: 'Calendar', cmp: CalendarView }],
  templates: import.meta.glob('./**/*.hbs', { eager: true, import: 'default' }),
  start: () => app.augment('calendarDataProvider', new CalendarDataProvider(), true),
};
export default calendar;
