/** A stage of a deal. */
export interface Stage {
  /** A key from the list of sales stages. */
  key: string;
  isOpen: boolean;
  probability: number;
  forecast: 'include' | 'upside' | 'exclude';
  /** The next step in this stage. */
  nextSteps: string[];
}

export const stages = {
  prospecting: {
    key: 'Prospecting',
    isOpen: true,
    probability: 10,
    forecast: 'exclude',
    nextSteps: ['First visit', 'Send the catalogue'],
  },
  qualification: {
    key: 'Qualification',
    isOpen: true,
    probability: 30,
    forecast: 'exclude',
    nextSteps: ['Measure the shop', 'Find out who decides', 'Write the proposal'],
  },
  proposal: {
    key: 'Proposal',
    isOpen: true,
    probability: 60,
    forecast: 'upside',
    nextSteps: ['Call about the proposal', 'Show a machine at work', 'Send a second floor plan'],
  },
  negotiation: {
    key: 'Negotiation',
    isOpen: true,
    probability: 80,
    forecast: 'include',
    nextSteps: ['Agree on the delivery date', 'Get the signed contract', 'Settle the payment terms'],
  },
  won: { key: 'Closed Won', isOpen: false, probability: 100, forecast: 'include', nextSteps: [''] },
  lost: { key: 'Closed Lost', isOpen: false, probability: 0, forecast: 'exclude', nextSteps: [''] },
} satisfies Record<string, Stage>;

export const openStages: Stage[] = Object.values(stages).filter(({ isOpen }) => isOpen);
