import type { Template } from '../../framework/components/template-registry';
import type { Place, Registration, ViewName, ViewRegistration } from '../component-registry';

/** What a folder adds to the app when it is loaded. */
export interface Area {
  /** Every view that the table of areas lists for it, and others that only its own code looks up. */
  views?: ViewRegistration[];
  fields?: (Registration & Place)[];
  /** Every template of the folder, as returned by `import.meta.glob`. */
  templates?: Record<string, Template>;
  /** Runs once for the rest: registers services with `app.augment(name, service, true)`, template helpers and so on. */
  start?(): void;
}

/** What the app knows about an area before it is loaded. */
export interface AreaRow {
  /** The views that other code can request: for all modules, or for one. */
  views?: (ViewName | Place<ViewName>)[];
  load(): Promise<{ default: Area }>;
}

/** The type of the table of areas. The table adds itself here by declaration merging. */
// biome-ignore lint/suspicious/noEmptyInterface: the table of areas adds the members
export interface AreaTable {}

type Rows = AreaTable extends { rows: infer Table } ? Table : Record<never, AreaRow>;

export type AreaName = keyof Rows & string;

/** The exports of an area's index, besides the area itself. */
export type AreaModule<Name extends AreaName> = Awaited<ReturnType<Rows[Name]['load']>>;
