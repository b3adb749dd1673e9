import { splitWords } from './split-words.ts';

/** The last words of company names, by industry. */
const trades = {
  Food: ['Bakery', 'Dairy', 'Vineyards', 'Roasters', 'Brewery'],
  Logistics: ['Shipping', 'Freight', 'Couriers'],
  Retail: ['Trading', 'Stores', 'Outfitters'],
  Energy: ['Energy', 'Solar'],
  Manufacturing: ['Furniture', 'Tools', 'Glass', 'Textiles', 'Ceramics'],
  Media: ['Print', 'Press'],
  Travel: ['Travel', 'Hotels', 'Ferries'],
  Construction: ['Builders', 'Timber'],
  Health: ['Pharmacy', 'Clinics'],
  Education: ['Academy'],
  Software: ['Software'],
};

const marks = splitWords(
  `Harbour, North Star, Quince, River Light, Tall Maple, Upland, Windmill, Yellow Sail, Blue Door, Copper Kettle,
  Seven Bridges, Old Mill, Salt Marsh, Green Lantern, Three Oaks, Swallow, Amber Coast, Stone Pier, White Heron,
  Morning Tide, Juniper, Red Barn, Hazel, Kingfisher, Long Meadow, Orchard, Paper Boat, Silver Birch, Lighthouse,
  Marigold, Otter, Pine Ridge, Linden, Saffron, Tidewater, Cobble Lane, Wren, Weaver, Rook, Compass, Bright Quay,
  Fern Hill, Sandbank, Clover, Olive Yard, Two Rivers, Nutmeg, Foxglove, Market Square, High Tower, Little Wharf,
  Sea Glass, Thistle, Bellwether, Quarry, Plum Tree, Starling, Wild Rose, Iron Gate, Chestnut, Grey Goose,
  Summer Isle, Canal, Moss, Lantern, Birchwood`,
);

const endings = Object.entries(trades).flatMap(([industry, names]) =>
  names.map((word) => ({ industry, word })),
);

export interface CompanyName {
  name: string;
  /** A key of the list of industries. */
  industry: string;
}

/** Invents companies with unique names. Neighbors in the list differ in both words. */
export function companyNames(): CompanyName[] {
  return endings.flatMap((_, row) =>
    marks.flatMap((mark, column) => {
      const ending = endings[(row + column) % endings.length];
      return ending ? [{ name: `${mark} ${ending.word}`, industry: ending.industry }] : [];
    }),
  );
}

/** Converts a name for use in a web address: "Möller & Söhne" becomes "moller-sohne". */
export function toAddressPart(name: string): string {
  const plain = name.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase();
  return plain.replace(/[^a-z0-9]+/g, '-').replace(/^-|-$/g, '');
}
