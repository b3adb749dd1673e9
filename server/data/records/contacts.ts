import type { Company } from './accounts.ts';
import { address, emailAddress } from './addresses.ts';
import { madeUpPerson, type PersonDetails } from './people.ts';
import type { World } from './world.ts';

/** A contact, with the data that deals, cases and appointments need. */
export interface Person {
  id: string;
  details: PersonDetails;
  company: Company;
}

const remarks = [
  'Best reached before ten.',
  'Prefers short emails with a clear question.',
  'Speaks for the staff as well.',
  'Met at the spring fair; asked for the price list.',
  'On leave every August.',
  'Signs orders up to 10,000 alone.',
];

/** Special values for the first contact of a company, by company name. */
const particulars: Record<string, Record<string, unknown>> = {
  'Harbour Bakery': {
    salutation: 'Ms.',
    first_name: 'Inês',
    last_name: 'Duarte',
    title: 'Owner',
    email: [
      emailAddress('ines.duarte@harbour-bakery.example'),
      emailAddress('orders@harbour-bakery.example', { primary_address: false, opt_out: true }),
      emailAddress('ines@old-harbour.example', { primary_address: false, invalid_email: true }),
    ],
    my_favorite: true,
  },
  'Quince Trading': { email: [emailAddress('sofia.conceicao@quince-trading.example', { opt_out: true })] },
  'Tall Maple Furniture': {
    first_name: '',
    last_name: '',
    phone_mobile: '',
    email: [],
    _erased_fields: ['first_name', 'last_name', 'phone_mobile', 'email'],
  },
  'شركة النور للتجارة': {
    salutation: 'Ms.',
    first_name: 'نور',
    last_name: 'الهاشمي',
    languages: ['ar', 'es'],
    email: [emailAddress('noor@al-noor-trading.example')],
  },
};

/** Adds the contacts. Every company gets one before any company gets a second. A few people work for two companies. */
export function addContacts(world: World, companies: Company[], count: number): Person[] {
  const { random } = world;
  const names = new Set<string>();
  return Array.from({ length: count }, (_, index) => {
    const next = companies[index];
    const person = addContact(world, next ?? random.pick(companies), names, next && particulars[next.name]);
    if (random.chance(0.03)) world.link('accounts_contacts', random.pick(companies).id, person.id);
    return person;
  });
}

function addContact(
  world: World,
  company: Company,
  names: Set<string>,
  fields: Record<string, unknown> = {},
): Person {
  const { random, clock } = world;
  const { town } = company;
  const details = { ...madeUpPerson(random, town, company.domain, names), ...fields };
  const { id } = world.add(
    'Contacts',
    { owner: company.owner, age: random.whole(1, company.age) },
    {
      account_id: company.id,
      service_level: company.serviceLevel,
      preferred_channel: random.pick(['Phone', 'Email', 'Email', 'Message', 'Visit']),
      do_not_call: random.chance(0.03),
      languages: [...new Set([town.country.language, 'en'])],
      birthdate: random.chance(0.3) ? clock.day(-random.whole(9000, 23000)) : '',
      lead_source: random.pick(['Recommendation', 'TradeFair', 'Website', 'ColdCall', '']),
      ...address('primary_address', town, random),
      description: random.chance(0.3) ? random.pick(remarks) : '',
      tag: world.tags(),
      my_favorite: random.chance(0.04),
      ...details,
    },
  );
  world.link('accounts_contacts', company.id, id);
  company.contactIds.push(id);
  return { id, details, company };
}
