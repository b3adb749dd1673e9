import type { Area } from '../../ui/areas/area';
import { TxLogListView } from './tx-log-list-view';
import './tx-log-list.css';

const offlineScreens: Area = {
  views: [{ baseType: 'inner-list', module: 'TxLog', cmp: TxLogListView }],
  templates: import.meta.glob('./*.hbs', { eager: true, import: 'default' }),
};
export default offlineScreens;
