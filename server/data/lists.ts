import type { SampleList } from '../module-definition.ts';

export const lists: Record<string, SampleList> = {
  account_type_dom: {
    en_us: { '': '', Customer: 'Customer', Prospect: 'Prospect', Partner: 'Partner' },
    de_DE: { '': '', Customer: 'Kunde', Prospect: 'Interessent', Partner: 'Partner' },
  },
  industry_dom: {
    en_us: { '': '', Food: 'Food and drink', Shipping: 'Shipping' },
    de_DE: { '': '', Food: 'Lebensmittel', Shipping: 'Schifffahrt' },
  },
};
