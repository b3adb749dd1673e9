import type { Company } from './accounts.ts';
import { letter } from './letter.ts';
import type { World } from './world.ts';

const sally = 'user-sally';

/** The text of the letters, by template name. */
const letters = {
  'Offer letter': 'Thank you for your interest. This is what we can do for you, and what it costs.',
  'Service contract': 'We look after your machines, day and night. Either side can end this after a year.',
  'Welcome letter': 'We are glad to have you as a customer. This is who you can call, and when.',
};

interface Merge {
  name: string;
  template: keyof typeof letters;
  company: string;
  age: number;
  status: 'success' | 'error' | 'processing';
  message?: string;
}

const merges: Merge[] = [
  {
    name: 'Contract for 60 trackers',
    template: 'Service contract',
    company: 'North Star Shipping',
    age: 0,
    status: 'processing',
  },
  {
    name: 'Offer for the oven line',
    template: 'Offer letter',
    company: 'Harbour Bakery',
    age: 1,
    status: 'success',
  },
  {
    name: 'Offer for a shop counter',
    template: 'Offer letter',
    company: 'Quince Trading',
    age: 2,
    status: 'error',
    message: 'The template asks for a delivery date. Accounts have none.',
  },
  {
    name: 'Welcome to Upland Print',
    template: 'Welcome letter',
    company: 'Upland Print',
    age: 6,
    status: 'success',
  },
];

/** Templates of other kinds. Their text only says which document they would create. */
const otherTemplates = [
  { name: 'Company presentation', file_ext: 'pptx' },
  { name: 'Price calculation', file_ext: 'xlsx' },
  { name: 'Address labels', file_ext: 'docx', label_merging: true },
];

/** Adds templates for letters to companies, and the documents that Sally has created with them. */
export function addMerges(world: World, companies: Company[]): void {
  const templateIds = new Map(
    Object.entries(letters).map(([name, text]) => {
      const fields = { name, template_module: 'Accounts', file_ext: 'docx' };
      const { id } = world.add('DocumentTemplates', { owner: 'user-teresa', age: 200 }, fields);
      world.attach('DocumentTemplates', id, 'filename', letter(name, ['To {name}', text]));
      return [name, id];
    }),
  );
  for (const template of otherTemplates) {
    const fields = { ...template, template_module: 'Accounts' };
    world.add('DocumentTemplates', { owner: 'user-teresa', age: 200 }, fields);
  }
  for (const { company, age, template, ...fields } of merges) {
    const origin = { owner: sally, age };
    const about = { parent_type: 'Accounts', parent_id: companies.find(({ name }) => name === company)?.id };
    const merge = world.add('DocumentMerges', origin, {
      ...fields,
      ...about,
      template_id: templateIds.get(template),
    });
    if (fields.status !== 'success') continue;
    const { id } = world.add('Documents', origin, { name: fields.name });
    world.attach('Documents', id, 'filename', letter(fields.name, [`To ${company}`, letters[template]]));
    merge.generated_document_id = id;
    if (about.parent_id) world.link('accounts_documents', about.parent_id, id);
  }
}
