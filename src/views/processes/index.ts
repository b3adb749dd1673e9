import { app } from '../../framework/app';
import type { Area } from '../../ui/areas/area';
import { CaseDetailView } from './case-detail-view';
import { CaseEditView } from './case-edit-view';
import { inboxItemProvider } from './inbox-item-provider';
import { ProcessInboxHeaderEditView } from './process-inbox-header-edit-view';
import { ProcessInboxListView } from './process-inbox-list-view';
import './processes.css';

const processes: Area = {
  views: [
    { baseType: 'list', module: 'zulo_Inbox', cmp: ProcessInboxListView },
    { baseType: 'detail', module: 'zulo_Inbox', cmp: CaseDetailView },
    { baseType: 'edit', module: 'zulo_Inbox', cmp: CaseEditView },
    { baseType: 'headerEdit', module: 'zulo_Inbox', cmp: ProcessInboxHeaderEditView },
  ],
  start: () => app.listItemDataProviders.add(inboxItemProvider),
};
export default processes;
