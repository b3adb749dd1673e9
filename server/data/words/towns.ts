/*
 * Supplies the places and names from which addresses and people can be made up. What is shared by
 * a whole country, such as streets, first names, the currency and the seller, is stored once, and
 * each town points to its country and adds its own postal code, phone number and position. The
 * patterns keep their "#" signs here, so code that uses them has to fill in the digits. The order
 * of the declarations matters: the countries and the helper must exist before the towns are built,
 * which happens when the module loads.
 */
import type { CurrencyId } from '../currencies.ts';
import { splitWords } from './split-words.ts';

/** A country, with the formats of its addresses and phone numbers. "#" stands for any digit. */
interface Country {
  /**
   * The English name, as in "Germany", even where the streets and regions are spelled in the local
   * language.
   */
  name: string;
  /**
   * A short code such as "pt", not the longer form "en_us" of the user preferences. Croatia and
   * Sweden have "en", so the country can't be worked out from it.
   */
  language: string;
  /**
   * "-99" is the euro, as in the preferences of the users. The type rejects a currency that isn't
   * known to `currencies.ts`.
   */
  currency: CurrencyId;
  /** The user who sells in this country. */
  seller: string;
  /** Mobile numbers, if possible from the ranges that are reserved for fictional use. */
  mobile: string;
  /**
   * Patterns with the house number where the country writes it: after the street in Portugal,
   * before it in France. A fixed digit limits the range, so "1##" stays between 100 and 199. The
   * lists are split at commas, so a pattern can't contain one itself.
   */
  streets: string[];
  /**
   * First names only, to be combined with `families`. Portugal has ten here, ten in `men` and
   * twelve families, which makes 240 different full names. Larger sets of people need more than
   * the name to tell them apart.
   */
  women: string[];
  /**
   * Kept apart from `women`, because a first name alone doesn't tell which list it came from once
   * the two are merged.
   */
  men: string[];
  /**
   * Some names start with a small letter, an apostrophe or a separate word, such as "van Dijk",
   * "'t Hart" and "Ó Briain". Code that uses them can't split a full name at its last space, or
   * expect a capital letter first.
   */
  families: string[];
}

/**
 * `satisfies` checks each entry against `Country` but keeps the exact keys, so taking out a
 * country that doesn't exist fails to compile. With a plain `Record<string, Country>` any key
 * would be accepted. The sellers are ids from `users.ts`, but typed as plain strings: after
 * renaming a user, the entries here have to be changed by hand.
 */
const countries = {
  PT: {
    name: 'Portugal',
    language: 'pt',
    currency: '-99',
    seller: 'user-sally',
    mobile: '+351 91 555 0###',
    streets: splitWords(
      'Rua do Cais ##, Avenida da Liberdade 1##, Rua das Flores ##, Largo do Carmo #, Travessa da Palha ##',
    ),
    women: splitWords('Inês, Marta, Sofia, Beatriz, Joana, Catarina, Leonor, Teresa, Rita, Graça'),
    men: splitWords('João, Tiago, Rui, Nuno, Pedro, Duarte, Gonçalo, Miguel, André, Luís'),
    families: splitWords(
      'Duarte, Teixeira, Lopes, Carvalho, Simões, Figueiredo, Magalhães, Antunes, Pinto, Conceição, Rocha, Vaz',
    ),
  },
  NL: {
    name: 'Netherlands',
    language: 'nl',
    currency: '-99',
    seller: 'user-anouk',
    mobile: '+31 6 5550 0###',
    streets: splitWords('Maaskade ##, Lijnbaan 1##, Havenstraat ##, Oude Gracht 2##, Korte Nieuwstraat #'),
    women: splitWords('Anouk, Fleur, Sanne, Lotte, Maartje, Femke, Noor, Marieke, Iris, Tess'),
    men: splitWords('Daan, Bram, Sjoerd, Thijs, Jeroen, Ruben, Koen, Pieter, Mees, Joris'),
    families: splitWords(
      "de Wit, van Dijk, Bakker, van den Berg, Visser, Smit, 't Hart, Mulder, de Graaf, Kuipers, Prins, Dekker",
    ),
  },
  IE: {
    name: 'Ireland',
    language: 'en',
    currency: '-99',
    seller: 'user-anouk',
    mobile: '+353 20 91# 0###',
    streets: splitWords(
      "Patrick's Quay ##, Oliver Plunkett Street 1##, Grand Parade ##, Shandon Street #, Mill Lane ##",
    ),
    women: splitWords('Aoife, Niamh, Ciara, Sinéad, Orla, Róisín, Gráinne, Maeve, Deirdre, Caoimhe'),
    men: splitWords('Conor, Seán, Cillian, Eoin, Declan, Pádraig, Rory, Diarmuid, Fionn, Brendan'),
    families: splitWords(
      "O'Sullivan, Murphy, O'Brien, Kavanagh, Ó Briain, Doyle, McCarthy, Nolan, FitzGerald, Healy, Quinn, O'Leary",
    ),
  },
  GB: {
    name: 'United Kingdom',
    language: 'en',
    currency: 'gbp',
    seller: 'user-anouk',
    mobile: '+44 7700 900###',
    streets: splitWords('Wharf Street ##, Boar Lane 1##, Kirkgate ##, Call Lane #, Marshall Street ##'),
    women: splitWords('Amelia, Priya, Charlotte, Zainab, Eleanor, Harriet, Grace, Megan, Imogen, Nadia'),
    men: splitWords('Oliver, Imran, Callum, George, Tobias, Samuel, Kwame, Edward, Rhys, Theo'),
    families: splitWords(
      "Ashworth, Patel, Whitaker, Khan, Hargreaves, D'Souza, Fletcher, Okafor, Sutcliffe, Barnes, Lockwood, Mensah",
    ),
  },
  DE: {
    name: 'Germany',
    language: 'de',
    currency: '-99',
    seller: 'user-lin',
    mobile: '+49 171 39200##',
    streets: splitWords(
      'Speicherstraße ##, Große Elbstraße 1##, Marktplatz #, Am Sandtorkai ##, Lindenallee ##',
    ),
    women: splitWords('Johanna, Greta, Lena, Antje, Jördis, Katharina, Mareike, Sabine, Hülya, Paula'),
    men: splitWords('Jonas, Matthias, Björn, Felix, Sören, Jürgen, Emre, Lukas, Hannes, Anton'),
    families: splitWords(
      'Möller, Schäfer, Brandt, Yılmaz, Hofer, Köhler, Petersen, Weiß, Großmann, Vogel, Krüger, Behrens',
    ),
  },
  FR: {
    name: 'France',
    language: 'fr',
    currency: '-99',
    seller: 'user-sally',
    mobile: '+33 6 39 98 ## ##',
    streets: splitWords(
      '12 Quai Saint-Antoine, 4# Rue de la République, # Place des Terreaux, 8# Rue Mercière, 1# Cours Lafayette',
    ),
    women: splitWords('Camille, Éloïse, Manon, Chloé, Aurélie, Yasmine, Margaux, Hélène, Anaïs, Lucie'),
    men: splitWords('Étienne, Théo, Benoît, Mathis, Rémi, Karim, Gaspard, François, Hugo, Loïc'),
    families: splitWords(
      "Lefèvre, Moreau, d'Aubigny, Girard, Chevalier, Benali, Roussel, Fontaine, Mercier, L'Hermite, Blanchard, Noël",
    ),
  },
  IT: {
    name: 'Italy',
    language: 'it',
    currency: '-99',
    seller: 'user-sally',
    mobile: '+39 320 555 0###',
    streets: splitWords(
      "Via Zamboni ##, Strada Maggiore 1##, Via dell'Indipendenza ##, Piazza Santo Stefano #, Via Galliera ##",
    ),
    women: splitWords('Giulia, Chiara, Noemi, Francesca, Elena, Beatrice, Alessia, Ludovica, Marta, Ilaria'),
    men: splitWords('Matteo, Lorenzo, Nicolò, Davide, Riccardo, Tommaso, Emanuele, Simone, Pietro, Fabio'),
    families: splitWords(
      "Ferrari, D'Angelo, Gallo, Conti, Dell'Acqua, Marchetti, Rinaldi, Bassi, Colombo, Fabbri, De Santis, Monti",
    ),
  },
  ES: {
    name: 'Spain',
    language: 'es',
    currency: '-99',
    seller: 'user-sally',
    mobile: '+34 655 500 ###',
    streets: splitWords(
      'Calle de la Paz ##, Avenida del Puerto 1##, Plaza del Carmen #, Calle Colón ##, Calle Serranos ##',
    ),
    women: splitWords('Lucía, Carmen, Nerea, Ainhoa, Begoña, Inés, Rocío, Pilar, Vega, Montserrat'),
    men: splitWords('Álvaro, Iñaki, Javier, Martín, Andrés, Hugo, Joaquín, Sergi, Rubén, Íñigo'),
    families: splitWords(
      'Núñez, Ibáñez, Castillo, Peña, Etxeberria, Soler, Márquez, Vidal, Cañizares, Romero, Ferrer, Muñoz',
    ),
  },
  FI: {
    name: 'Finland',
    language: 'fi',
    currency: '-99',
    seller: 'user-teresa',
    mobile: '+358 50 555 0###',
    streets: splitWords(
      'Linnankatu ##, Läntinen Rantakatu ##, Aurakatu #, Yliopistonkatu 1#, Humalistonkatu ##',
    ),
    women: splitWords('Aino, Helmi, Venla, Päivi, Saara, Tuuli, Kerttu, Elina, Hilla, Riikka'),
    men: splitWords('Eero, Väinö, Onni, Juhani, Mikko, Tapio, Ilmari, Jukka, Otso, Sampo'),
    families: splitWords(
      'Virtanen, Mäkelä, Korhonen, Hämäläinen, Lehtonen, Niemi, Laine, Järvinen, Salmi, Koskinen, Ahonen, Öhman',
    ),
  },
  HR: {
    name: 'Croatia',
    language: 'en',
    currency: '-99',
    seller: 'user-teresa',
    mobile: '+385 91 555 0###',
    streets: splitWords(
      'Obala kneza Branimira ##, Marmontova ulica #, Riva ##, Ulica kralja Tomislava ##, Zadarska ulica #',
    ),
    women: splitWords('Ana, Ivana, Petra, Lucija, Dora, Jelena, Nika, Tihana, Marija, Željka'),
    men: splitWords('Luka, Ivan, Marko, Ante, Josip, Hrvoje, Tomislav, Nikola, Frane, Šime'),
    families: splitWords(
      'Horvat, Kovačević, Babić, Marić, Jurić, Šimić, Perić, Vuković, Božić, Matić, Radić, Čović',
    ),
  },
  SE: {
    name: 'Sweden',
    language: 'en',
    currency: 'sek',
    seller: 'user-teresa',
    mobile: '+46 70 174 06 ##',
    streets: splitWords(
      'Södra Hamngatan ##, Linnégatan 1##, Kungsportsavenyn ##, Magasinsgatan #, Järntorget #',
    ),
    women: splitWords('Astrid, Elsa, Maja, Linnéa, Åsa, Ebba, Sigrid, Freja, Tove, Karin'),
    men: splitWords('Axel, Nils, Oskar, Göran, Viktor, Åke, Gustav, Elias, Love, Håkan'),
    families: splitWords(
      'Lindqvist, Åström, Bergman, Sjöberg, Nyström, Ekdahl, Holm, Wikström, Öberg, Sandell, Lund, Falk',
    ),
  },
  PL: {
    name: 'Poland',
    language: 'pl',
    currency: 'pln',
    seller: 'user-lin',
    mobile: '+48 555 500 ###',
    streets: splitWords('ul. Długa ##, ul. Mariacka #, ul. Szeroka ##, Targ Rybny #, ul. Ogarna 1#'),
    women: splitWords('Agnieszka, Zofia, Małgorzata, Kinga, Hanna, Łucja, Magdalena, Oliwia, Ewa, Róża'),
    men: splitWords('Piotr, Łukasz, Wojciech, Stanisław, Marek, Tomasz, Jakub, Paweł, Michał, Grzegorz'),
    families: splitWords(
      'Nowak, Wójcik, Mazur, Krawczyk, Pawlak, Żak, Zając, Duda, Sikora, Kubiak, Wróbel, Michalak',
    ),
  },
  CH: {
    name: 'Switzerland',
    language: 'de',
    currency: 'chf',
    seller: 'user-lin',
    mobile: '+41 79 555 0# ##',
    streets: splitWords(
      'Limmatquai ##, Niederdorfstrasse ##, Bahnhofstrasse 1##, Seefeldstrasse ##, Neumarkt #',
    ),
    women: splitWords('Seraina, Flurina, Nadja, Ladina, Corinne, Vreni, Mirjam, Regula, Alina, Sandra'),
    men: splitWords('Reto, Urs, Beat, Gian, Andri, Lorenz, Markus, Fadri, Silvan, Roman'),
    families: splitWords(
      'Ammann, Bürgi, Caduff, Egli, Frei, Gerber, Hürlimann, Lüthi, Rüegg, Wyss, Zgraggen, Zünd',
    ),
  },
} satisfies Record<string, Country>;

/**
 * A town doesn't copy its country but refers to it. Lisbon and Porto share one object, so a change
 * to the country of one would show up in the other.
 */
export interface Town {
  /**
   * Can differ from the key in `towns`: the key `Gdansk` has the name "Gdańsk". Don't use the name
   * to look up a town.
   */
  name: string;
  /**
   * Not always in English: Munich has "Bayern" and Lisbon has "Lisboa".
   */
  region: string;
  country: Country;
  /**
   * A pattern like the streets, with spaces, hyphens and letters as the country writes them.
   * "800#" covers 8000 to 8009, while Split has a fixed code without any "#".
   */
  postalCode: string;
  /**
   * The pattern for landlines in this town; mobile numbers come from the country. In Cork both
   * start with "+353 20 91#", and only the next digit, 1 here and 0 for mobiles, keeps the two
   * ranges from overlapping.
   */
  phone: string;
  /**
   * In decimal degrees, positive to the north of the equator.
   */
  latitude: number;
  /**
   * In decimal degrees, negative to the west of Greenwich: Leeds has -1.5437 and Hamburg 9.9911. A
   * lost minus sign would move Lisbon from Portugal to the eastern Mediterranean.
   */
  longitude: number;
}

/**
 * Keeps the table of towns to one line each. Four strings follow each other, so the compiler can't
 * tell when the region and the postal code are swapped. The position is given with the latitude
 * first, the reverse of GeoJSON; swapped, Lisbon would end up in East Africa.
 */
const town = (
  country: Country,
  name: string,
  region: string,
  postalCode: string,
  phone: string,
  [latitude, longitude]: [number, number],
): Town => ({ country, name, region, postalCode, phone, latitude, longitude });

/**
 * Short names for the table below. A new country has to be added here too before a town can use
 * it.
 */
const { PT, NL, IE, GB, DE, FR, IT, ES, FI, HR, SE, PL, CH } = countries;

/** The map draws coasts roughly. Lisbon and Split lie a little inland here, so that no customer is in the sea. */
export const towns = {
  Lisbon: town(PT, 'Lisbon', 'Lisboa', '1100-0##', '+351 21 555 0###', [38.765, -9.165]),
  Porto: town(PT, 'Porto', 'Norte', '4050-2##', '+351 22 555 0###', [41.1409, -8.6132]),
  Rotterdam: town(NL, 'Rotterdam', 'Zuid-Holland', '3011 AB', '+31 10 555 0###', [51.9171, 4.4849]),
  Utrecht: town(NL, 'Utrecht', 'Utrecht', '3511 KX', '+31 30 555 0###', [52.0907, 5.1214]),
  Cork: town(IE, 'Cork', 'Munster', 'T12 X0##', '+353 20 91# 1###', [51.8993, -8.4693]),
  Leeds: town(GB, 'Leeds', 'Yorkshire', 'LS1 #AB', '+44 113 496 0###', [53.7958, -1.5437]),
  London: town(GB, 'London', 'Greater London', 'SE1 #PQ', '+44 20 7946 0###', [51.5055, -0.0865]),
  Hamburg: town(DE, 'Hamburg', 'Hamburg', '204##', '+49 40 66969 ###', [53.5444, 9.9911]),
  Munich: town(DE, 'Munich', 'Bayern', '803##', '+49 89 99998 ###', [48.1374, 11.5755]),
  Lyon: town(FR, 'Lyon', 'Auvergne-Rhône-Alpes', '6900#', '+33 4 65 71 ## ##', [45.764, 4.8357]),
  Bologna: town(IT, 'Bologna', 'Emilia-Romagna', '401##', '+39 051 555 0###', [44.4938, 11.3426]),
  Valencia: town(ES, 'Valencia', 'Comunitat Valenciana', '460##', '+34 96 555 0###', [39.4738, -0.3756]),
  Turku: town(FI, 'Turku', 'Varsinais-Suomi', '201##', '+358 2 555 0###', [60.4518, 22.2666]),
  Split: town(HR, 'Split', 'Dalmacija', '21000', '+385 21 555 ###', [43.545, 16.48]),
  Gothenburg: town(SE, 'Gothenburg', 'Västra Götaland', '411 ##', '+46 31 390 06 ##', [57.7072, 11.9668]),
  Gdansk: town(PL, 'Gdańsk', 'Pomorskie', '80-8##', '+48 58 555 0###', [54.3486, 18.6532]),
  Zurich: town(CH, 'Zurich', 'Zürich', '800#', '+41 44 555 0# ##', [47.3717, 8.5423]),
};

/**
 * The same objects as in `towns`, for code that picks from all of them instead of naming one. The
 * order is that of the table, from Lisbon to Zurich, so a town inserted in the middle moves the
 * index of those after it.
 */
export const allTowns: Town[] = Object.values(towns);
