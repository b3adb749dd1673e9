/*
 * Supplies realistic names, addresses and phone numbers for invented records. The lists are split
 * once, when the module loads, and the functions draw from them at random, so two calls can give
 * the same value.
 */
import { sample } from 'lodash-es';

/**
 * Also removes spaces and line breaks around the commas.
 */
const split = (text: string): string[] => text.split(/\s*,\s*/);

const firstNames = split(
  `Ada, Bela, Carla, Dario, Edda, Finn, Greta, Hugo, Ines, Jonas, Kira, Leon, Mara, Nils, Olga, Paul, Rosa, Sven, Tara, Yuri`,
);
const lastNames = split(
  `Abreu, Berg, Costa, Dahl, Engel, Ferro, Grau, Holm, Ito, Jansen, Klein, Lund, Moreno, Novak, Olsen, Pinto, Rossi, Silva, Torres, Weber`,
);
const countries = split(
  `Austria, Belgium, Denmark, Finland, France, Germany, Italy, Norway, Portugal, Spain`,
);
const towns = split(
  `Aarhus, Bergen, Braga, Bruges, Faro, Ghent, Graz, Lille, Lisbon, Lund, Malmo, Porto, Tampere, Turin, Ulm`,
);
const states = split(`AL, BR, CA, DE, FL, GA, HH, IL, KY, LA`);
const postalCodes = split(`10115, 20095, 30159, 40210, 50667, 60311, 70173, 80331, 90402, 99084`);

const ways = split(`Harbour Street, Mill Lane, Church Road, Garden Avenue, Station Square, Castle Hill`);
/**
 * Five addresses for each of the six streets. The factor 7 keeps their numbers apart: 1 to 5 for
 * the first street, 8 to 12 for the second.
 */
const streets = ways.flatMap((way, index) =>
  [1, 2, 3, 4, 5].map((number) => `${index * 7 + number} ${way}, ${number}`),
);

/** The ends of field names, with possible values for such fields. */
const LISTS: [end: string, values: string[]][] = [
  ['first_name', firstNames],
  ['last_name', lastNames],
  ['_address_street', streets],
  ['_address_city', towns],
  ['_address_state', states],
  ['_address_postalcode', postalCodes],
  ['_address_country', countries],
];

/** A realistic value for the field; undefined if any value will do. */
export function pickValue(field: string): string | undefined {
  // The first matching end wins. Without a match, `sample` gets undefined and returns undefined.
  return sample(LISTS.find(([end]) => field.endsWith(end))?.[1]);
}

export function pickPersonName(): string {
  return `${pickValue('first_name')} ${pickValue('last_name')}`;
}

/** A phone number such as "(351) 215-5501". */
export function makePhoneNumber(): string {
  // The factor lies between 1 and 10, so there is never a leading zero: three digits range from
  // 100 to 999.
  const digits = (count: number) => String(Math.floor((1 + 9 * Math.random()) * 10 ** (count - 1)));
  return `(${digits(3)}) ${digits(3)}-${digits(4)}`;
}
