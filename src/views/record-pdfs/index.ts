import type { Area } from '../../ui/areas/area';

export { downloadPdf, mailPdf } from './record-pdf';

/** Records, printed by the server. */
const recordPdfs: Area = {};
export default recordPdfs;
