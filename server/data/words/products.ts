/**
 * Holds the catalogue and the names that deals can have, joined by the product group. The price is
 * for one unit, so an order of 10 to 60 metres of shelving at 180 comes to between 1,800 and
 * 10,800 euros. Each group in the catalogue also has a key in `dealNames`, but both are plain
 * strings: the compiler won't notice a new group that has no deal names, or a misspelled one. A
 * product without `isService` is a single purchase.
 */
export interface Product {
  /**
   * Includes the unit where it isn't a piece: "Shelving, per metre" makes both the price and the
   * quantities count metres, so keep the three in step.
   */
  name: string;
  /** A key of the list of product groups. */
  group: string;
  /** In euros. */
  price: number;
  /** The usual quantity in an order. */
  quantities: [from: number, to: number];
  /** Paid every year, and renewed. */
  isService?: boolean;
}

/** The products that the company sells. */
export const products: Product[] = [
  { name: 'Deck oven with three trays', group: 'Ovens', price: 14900, quantities: [1, 3] },
  { name: 'Proofing cabinet', group: 'Ovens', price: 3200, quantities: [1, 4] },
  { name: 'Dough mixer, 60 litres', group: 'Ovens', price: 5400, quantities: [1, 2] },
  { name: 'Walk-in cold room', group: 'Refrigeration', price: 11800, quantities: [1, 2] },
  { name: 'Display fridge', group: 'Refrigeration', price: 2950, quantities: [1, 8] },
  { name: 'Blast chiller', group: 'Refrigeration', price: 6700, quantities: [1, 2] },
  { name: 'Shop counter in oak', group: 'ShopFittings', price: 7450, quantities: [1, 2] },
  { name: 'Shelving, per metre', group: 'ShopFittings', price: 180, quantities: [10, 60] },
  { name: 'Lighting set', group: 'ShopFittings', price: 1290, quantities: [1, 6] },
  { name: 'Tracker for a van', group: 'Tracking', price: 215, quantities: [5, 60] },
  { name: 'Tracking service, per van', group: 'Tracking', price: 84, quantities: [5, 60], isService: true },
  { name: 'Solar panel, 420 W', group: 'Energy', price: 160, quantities: [20, 180] },
  { name: 'Battery storage, 10 kWh', group: 'Energy', price: 6900, quantities: [1, 4] },
  { name: 'Wall charger', group: 'Energy', price: 890, quantities: [2, 12] },
  {
    name: 'Maintenance, all machines',
    group: 'Maintenance',
    price: 1400,
    quantities: [1, 6],
    isService: true,
  },
  { name: 'Spare parts kit', group: 'Maintenance', price: 320, quantities: [1, 10] },
  { name: 'Training day for staff', group: 'Training', price: 950, quantities: [1, 5] },
];

/** The names of deals, by product group. */
export const dealNames: Record<string, string[]> = {
  Ovens: ['Oven line', 'New ovens', 'Test kitchen', 'Bakehouse for the second shop'],
  Refrigeration: ['Cold room', 'Display fridges', 'Cooling for the summer'],
  ShopFittings: ['Shop fittings', 'New counter', 'Showroom', 'Shop in the station'],
  Tracking: ['Fleet tracking', 'Trackers for the vans', 'Tracking trial'],
  Energy: ['Solar roof', 'Chargers for the yard', 'Battery storage'],
  Maintenance: ['Maintenance contract', 'Spare parts for the year'],
  Training: ['Staff training', 'Training for new colleagues'],
};
