import { getText } from './signature-texts';

/** The statuses of an envelope, with their colors in the chart. */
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

/** Returns the statuses in order, with the texts for the user. */
export function getEnvelopeStatuses(): StatusRow[] {
  // The keys come from the table above.
  return (Object.keys(COLORS) as EnvelopeStatus[]).map((status) => ({
    status,
    text: getText(`LBL_ENVELOPE_STATUS_${status.toUpperCase()}`),
    color: COLORS[status],
  }));
}
