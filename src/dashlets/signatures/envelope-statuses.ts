import { getText } from './signature-texts';

/** What can become of an envelope, with the colours of the chart. */
const COLORS = {
  created: '#517bf8',
  sent: '#36b0ff',
  delivered: '#00e0e0',
  completed: '#00ba83',
  declined: '#6cdf46',
  voided: '#ffd132',
  signed: '#ff9445',
};

export type EnvelopeStatus = keyof typeof COLORS;

export interface StatusRow {
  status: EnvelopeStatus;
  text: string;
  color: string;
}

/** The statuses in their order, as the user reads them. */
export function getEnvelopeStatuses(): StatusRow[] {
  // The keys are those of the table above.
  return (Object.keys(COLORS) as EnvelopeStatus[]).map((status) => ({
    status,
    text: getText(`LBL_ENVELOPE_STATUS_${status.toUpperCase()}`),
    color: COLORS[status],
  }));
}
