import { untilIdle } from '../../app/utils/page';
import { app } from '../../framework/app';
import { hasFileServer, importFile, MissingFileError } from '../../framework/utils/app-files';
import type { Lookup, Place, ViewName, ViewTypes } from '../component-registry';
import { nameTemplates } from '../template-names';
import type { Area, AreaModule, AreaName, AreaRow } from './area';
import { coverWhile, loadPatiently } from './load-patiently';

declare module '../../framework/app' {
  interface Services {
    areas: AreaLoader;
  }
}

/** Loads the parts of the app that the first screen doesn't need, each on first use. */
export class AreaLoader {
  readonly #rows = new Map<string, AreaRow>();
  readonly #loading = new Map<string, Promise<{ default: Area }>>();
  readonly #loaded = new Set<string>();
  /** An area can't be loaded any more. */
  #needsNewPage = false;

  constructor(rows: Record<string, AreaRow>) {
    for (const [name, row] of Object.entries(rows)) {
      this.#rows.set(name, row);
      for (const place of getPlaces(row)) app.componentRegistry.reserveView(place, name);
    }
  }

  /** Returns the exports of an area's index. Fails when it can't be loaded; the next call tries again. */
  load<Name extends AreaName>(name: Name): Promise<AreaModule<Name>> {
    // The import in the area's row determines the type.
    return this.#load(name) as Promise<AreaModule<Name>>;
  }

  #load(name: string): Promise<{ default: Area }> {
    const loading = this.#loading.get(name) ?? this.#bring(name);
    this.#loading.set(name, loading);
    return loading;
  }

  async #bring(name: string): Promise<{ default: Area }> {
    const row = this.#rows.get(name);
    if (!row) throw new Error(`There is no area "${name}".`);
    try {
      const module = await importFile(() => row.load());
      this.add(name, module);
      return module;
    } catch (error) {
      this.#needsNewPage ||= error instanceof MissingFileError && error.needsNewPage;
      this.#loading.delete(name);
      throw error;
    }
  }

  /** Adds an area that has arrived. */
  add(name: string, module: { default: Area }): void {
    enterArea(module.default);
    this.#loading.set(name, Promise.resolve(module));
    this.#loaded.add(name);
  }

  /** Whether these views, by default all, and the other parts their modules need, can be created immediately. */
  hasLoaded(places = [...this.#rows.values()].flatMap(getPlaces)): boolean {
    return !this.#findMissing(places).length;
  }

  /** Loads what `hasLoaded` found missing. */
  async loadViews(places: Place[]): Promise<void> {
    await Promise.all(this.#findMissing(places).map((name) => this.#load(name)));
  }

  /** Loads the views of a whole screen. Covers the app meanwhile; the user only notices when it takes long. */
  loadScreen(places: Place[]): Promise<void> {
    return coverWhile(this.loadViews(places));
  }

  /** A module can have its own variants of a screen's parts, such as the list or the header. */
  #findMissing(places: Place[]): string[] {
    const isNeeded = (view: Place) =>
      places.some(({ baseType, module }) =>
        view.module ? view.module === module : view.baseType === baseType,
      );
    const missing = [...this.#rows].filter(([name]) => !this.#loaded.has(name));
    return missing.filter(([, row]) => getPlaces(row).some(isNeeded)).map(([name]) => name);
  }

  // Requested by the user

  /**
   * Returns the exports of an area's index. Shows the user when loading takes long, and offers to try again when it
   * fails. Returns nothing when the user gives up or goes to another screen.
   */
  loadForUser<Name extends AreaName>(name: Name): Promise<AreaModule<Name> | undefined> {
    return loadPatiently(() => coverWhile(this.load(name)));
  }

  /** Returns the class of a view in the same way, whether or not it belongs to an area. */
  async loadViewForUser<Name extends ViewName>(
    lookup: Name | Lookup<Name>,
  ): Promise<ViewTypes[Name] | undefined> {
    const place: Place = typeof lookup === 'string' ? { baseType: lookup } : lookup;
    const isThere =
      this.hasLoaded([place]) || (await loadPatiently(() => this.loadScreen([place]).then(() => true)));
    return isThere ? app.componentRegistry.getViewClass(lookup) : undefined;
  }

  /** For buttons that try a failed load again, on screens where the user enters nothing. */
  async tryAgain(load: () => unknown): Promise<void> {
    if (this.#needsNewPage && (await hasFileServer())) location.reload();
    else await load();
  }

  // Preloading

  /** Loads all areas while the app is idle, so that every screen still works when the connection is lost. */
  init(): void {
    app.events.once('app:view:ready', () => this.#loadWhenIdle([...this.#rows.keys()]));
  }

  async #loadWhenIdle(names: string[]): Promise<void> {
    for (const name of names) {
      await untilIdle();
      // The next caller that needs the area tries again and gets the error.
      await this.#load(name).catch(() => {});
    }
  }
}

function getPlaces({ views = [] }: AreaRow): Place[] {
  return views.map((view) => (typeof view === 'string' ? { baseType: view } : view));
}

/** Registers the contents of an area. Keeps what an extension has already registered. */
export function enterArea({ views = [], fields = [], templates = {}, start }: Area): void {
  for (const [name, template] of nameTemplates(Object.entries(templates))) {
    app.template.addOwn(name, template);
  }
  for (const registration of [...views, ...fields]) app.componentRegistry.fillIn(registration);
  start?.();
}
