import type { Area } from '../../ui/areas/area';
import { OpportunitiesEditView } from './opportunities-edit-view';
import { RliEditView } from './rli-edit-view';
import './revenue-line-items.css';

const opportunityForm: Area = {
  views: [
    { baseType: 'edit', module: 'Opportunities', cmp: OpportunitiesEditView },
    { baseType: 'edit', module: 'RevenueLineItems', cmp: RliEditView },
  ],
  templates: import.meta.glob('./*.hbs', { eager: true, import: 'default' }),
};
export default opportunityForm;
