/** The pairs of a relationship with a join table, with a lookup from either side. */
export class PairTable {
  readonly #partners: Record<'lhs' | 'rhs', Map<string, Set<string>>>;

  /** In mutual pairs, it doesn't matter who is on which side. */
  constructor(isMutual = false) {
    const lhs = new Map<string, Set<string>>();
    this.#partners = { lhs, rhs: isMutual ? lhs : new Map() };
  }

  /** The ids that are paired with a record on the given side, oldest pair first. */
  partners(side: 'lhs' | 'rhs', id: string): string[] {
    return [...(this.#partners[side].get(id) ?? [])];
  }

  add(left: string, right: string): void {
    put(this.#partners.lhs, left, right);
    put(this.#partners.rhs, right, left);
  }

  delete(left: string, right: string): void {
    this.#partners.lhs.get(left)?.delete(right);
    this.#partners.rhs.get(right)?.delete(left);
  }
}

function put(side: Map<string, Set<string>>, id: string, partner: string): void {
  const partners = side.get(id);
  if (partners) partners.add(partner);
  else side.set(id, new Set([partner]));
}
