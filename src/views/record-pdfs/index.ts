import type { Area } from '../../ui/areas/area';

export { downloadPdf, mailPdf } from './record-pdf';

/** PDFs of records, created by the server. */
const recordPdfs: Area = {};
export default recordPdfs;
