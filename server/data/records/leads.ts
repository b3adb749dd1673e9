import { companyNames, toAddressPart } from '../words/company-names.ts';
import { allTowns } from '../words/towns.ts';
import { interestsOf } from './accounts.ts';
import { address } from './addresses.ts';
import type { Person } from './contacts.ts';
import { madeUpPerson } from './people.ts';
import type { World } from './world.ts';

const remarks = [
  'Filled in the form on our website and asks for a call back.',
  'Stopped at our stand for half an hour. Wants to see a machine at work.',
  'Heard of us from a neighbour. Needs something before the season starts.',
  'Has an offer from somebody else and would like a second one.',
  'Only collecting prices for now; the budget comes next year.',
];

const statuses = ['New', 'New', 'Contacted', 'Contacted', 'Qualified', 'Dead'];

/** Adds leads. The first one already exists as a contact, and every tenth has been converted. */
export function addLeads(world: World, people: Person[], count: number): void {
  const { random } = world;
  const companies = companyNames().slice(-count);
  for (const [index, { name, industry }] of companies.entries()) {
    const town = random.pick(allTowns);
    const person = index === 0 ? people[0] : index % 10 === 0 ? random.pick(people) : undefined;
    world.add(
      'Leads',
      { owner: town.country.seller, age: random.whole(0, 120) },
      {
        ...madeUpPerson(random, town, `${toAddressPart(name)}.example`),
        account_name: name,
        website: `https://www.${toAddressPart(name)}.example`,
        status: random.pick(statuses),
        lead_source: random.pick(['Recommendation', 'TradeFair', 'TradeFair', 'Website', 'Campaign']),
        interests: random.some(interestsOf(industry), random.whole(1, 2)),
        description: random.pick(remarks),
        converted: false,
        ...address('primary_address', town, random),
        tag: world.tags(),
        ...(person && asKnown(person)),
        ...(person && index > 0 && asConverted(person)),
      },
    );
  }
}

function asKnown({ details, company }: Person) {
  return { ...structuredClone(details), account_name: company.name };
}

function asConverted({ id, company }: Person) {
  return { status: 'Converted', converted: true, contact_id: id, account_id: company.id };
}
