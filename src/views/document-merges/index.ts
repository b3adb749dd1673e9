import type { Area } from '../../ui/areas/area';
import { DocumentMergesListView } from './document-merges-list-view';
import './document-merges.css';

export { mergeDocument, performDocMerge } from './merge-document';

const documentMerges: Area = {
  views: [{ baseType: 'list', module: 'DocumentMerges', cmp: DocumentMergesListView }],
};
export default documentMerges;
