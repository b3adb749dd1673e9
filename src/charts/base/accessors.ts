/**
 * Returns a setting when called without an argument. Otherwise sets it and returns the owner, so that calls can be
 * chained.
 */
export interface Accessor<Value, Input, Owner> {
  (): Value;
  (value: Input): Owner;
}

/** An accessor for each setting. `Inputs` lists the settings that accept other types than they return. */
export type Accessors<Settings, Owner, Inputs = unknown> = {
  [Name in keyof Settings]: Accessor<
    Settings[Name],
    Name extends keyof Inputs ? Inputs[Name] : Settings[Name],
    Owner
  >;
};

/** The accessors of a part that its owner exposes as its own. */
export type Forwarded<Part, Name extends keyof Part, Owner> = {
  [Each in Name]: Part[Each] extends { (): infer Value; (value: infer Input): unknown }
    ? Accessor<Value, Input, Owner>
    : never;
};

/** Functions that convert the input of a setting to its stored value. */
type Readers<Settings, Inputs> = {
  [Name in keyof Inputs]: (given: Inputs[Name]) => Name extends keyof Settings ? Settings[Name] : never;
};

/** Creates the accessors for a settings object. The settings can still be read from that object. */
export function accessors<Settings extends object, Owner, Inputs = unknown>(
  settings: Settings,
  owner: () => Owner,
  readers: Readers<Settings, Inputs>,
): Accessors<Settings, Owner, Inputs> {
  return build(Object.keys(settings), (name) => (...given: unknown[]) => {
    if (given.length === 0) return Reflect.get(settings, name);
    const read: unknown = Reflect.get(readers, name);
    Reflect.set(settings, name, isFunction(read) ? read(given[0]) : given[0]);
    return owner();
  });
}

/** Exposes some accessors of a part on its owner. Calls that would return the part return the owner instead. */
export function forward<Part extends object, Name extends keyof Part & string, Owner>(
  part: Part,
  names: readonly Name[],
  owner: () => Owner,
): Forwarded<Part, Name, Owner> {
  return build(names, (name) => (...given: unknown[]) => {
    const access: unknown = Reflect.get(part, name);
    const answer = isFunction(access) ? access(...given) : undefined;
    return answer === part ? owner() : answer;
  });
}

/** The only type cast for accessors. TypeScript can't check them, because they are created from names. */
function build<Built>(names: readonly string[], make: (name: string) => unknown): Built {
  return Object.fromEntries(names.map((name) => [name, make(name)])) as Built;
}

export const isFunction = (value: unknown): value is (...given: unknown[]) => unknown =>
  typeof value === 'function';
