import { app } from '../../framework/app';
import type { Area } from '../../ui/areas/area';
import { dupeItemProvider } from './dupe-check-list-view';
import { LeadConversionView } from './lead-conversion-view';
import './lead-conversion.css';

export { continueConversion, convertLead } from './convert-lead';

const leadConversion: Area = {
  views: [{ baseType: 'lead-conversion', cmp: LeadConversionView }],
  templates: import.meta.glob('./*.hbs', { eager: true, import: 'default' }),
  start: () => app.listItemDataProviders.add(dupeItemProvider),
};
export default leadConversion;
