import { describeUser } from '../navigation/navigation-history';

/**
 * Values that the app keeps for a user under a name, such as what they have written on a screen that closed. Others can sign in
 * meanwhile: each user only gets their own, and only at the same server.
 */
export class PerUser<Value> {
  readonly #values = new Map<string, Value>();

  keep(userId: string | undefined, name: string, value: Value): void {
    this.#values.set(getKey(userId, name), value);
  }

  has(userId: string | undefined, name: string): boolean {
    return this.#values.has(getKey(userId, name));
  }

  take(userId: string | undefined, name: string): Value | undefined {
    const key = getKey(userId, name);
    const value = this.#values.get(key);
    this.#values.delete(key);
    return value;
  }

  /** Returns the user's values that meet the condition, and removes them. */
  takeAll(userId: string | undefined, isWanted: (value: Value) => boolean): Value[] {
    const wanted = [...this.getAll(userId)].filter(([, value]) => isWanted(value));
    for (const [name] of wanted) this.take(userId, name);
    return wanted.map(([, value]) => value);
  }

  getAll(userId: string | undefined): Map<string, Value> {
    const own = getKey(userId, '');
    const values = [...this.#values].filter(([key]) => key.startsWith(own));
    return new Map(values.map(([key, value]) => [key.slice(own.length), value]));
  }
}

function getKey(userId: string | undefined, name: string): string {
  return `${describeUser(userId)} ${name}`;
}
