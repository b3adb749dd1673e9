import { toAddressPart } from '../words/company-names.ts';
import type { Town } from '../words/towns.ts';
import { emailAddress } from './addresses.ts';
import type { Random } from './random.ts';

const jobs: [title: string, department: string][] = [
  ['Owner', ''],
  ['Managing director', 'Management'],
  ['Head of purchasing', 'Purchasing'],
  ['Buyer', 'Purchasing'],
  ['Shop manager', 'Sales'],
  ['Production manager', 'Production'],
  ['Workshop manager', 'Production'],
  ['Fleet manager', 'Transport'],
  ['Bookkeeper', 'Finance'],
  ['Office manager', 'Office'],
  ['Caretaker', 'Buildings'],
];

export type PersonDetails = ReturnType<typeof madeUpPerson>;

/**
 * Invents a person from a town, with a name, a job, phone numbers and an email address. Avoids the `known` names as long
 * as there are others, and adds the new one.
 */
export function madeUpPerson(
  random: Random,
  { country, phone }: Town,
  domain: string,
  known = new Set<string>(),
) {
  const isWoman = random.chance(0.5);
  const firstNames = isWoman ? country.women : country.men;
  const chosen = random.pick(firstNames);
  const lastName = random.pick(country.families);
  const isNew = (name: string) => !known.has(`${name} ${lastName}`);
  const firstName = [chosen, ...firstNames].find(isNew) ?? chosen;
  known.add(`${firstName} ${lastName}`);
  const [title, department] = random.pick(jobs);
  return {
    salutation: random.chance(0.08) ? 'Dr.' : isWoman ? 'Ms.' : 'Mr.',
    first_name: firstName,
    last_name: lastName,
    title,
    department,
    phone_mobile: random.fill(country.mobile),
    phone_work: random.fill(phone),
    email: [emailAddress(`${toAddressPart(firstName)}.${toAddressPart(lastName)}@${domain}`)],
  };
}
