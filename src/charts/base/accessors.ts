/** Reads a setting when called without an argument; sets it otherwise, and gives back its owner for the next call. */
export interface Accessor<Value, Input, Owner> {
  (): Value;
  (value: Input): Owner;
}

/** An accessor for each setting. `Inputs` has those that take something else than they give. */
export type Accessors<Settings, Owner, Inputs = unknown> = {
  [Name in keyof Settings]: Accessor<
    Settings[Name],
    Name extends keyof Inputs ? Inputs[Name] : Settings[Name],
    Owner
  >;
};

/** Accessors of a part that its owner offers as its own. */
export type Forwarded<Part, Name extends keyof Part, Owner> = {
  [Each in Name]: Part[Each] extends { (): infer Value; (value: infer Input): unknown }
    ? Accessor<Value, Input, Owner>
    : never;
};

/** How the settings that take something else than they give are made from it. */
type Readers<Settings, Inputs> = {
  [Name in keyof Inputs]: (given: Inputs[Name]) => Name extends keyof Settings ? Settings[Name] : never;
};

/** Makes the accessors of a record of settings, which stays the place to read them from. */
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

/** Lets an owner answer for some accessors of its part: a call that would give back the part gives back the owner. */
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

/** The one place where the types of accessors are taken on trust: they are made from names. */
function build<Built>(names: readonly string[], make: (name: string) => unknown): Built {
  return Object.fromEntries(names.map((name) => [name, make(name)])) as Built;
}

export const isFunction = (value: unknown): value is (...given: unknown[]) => unknown =>
  typeof value === 'function';
