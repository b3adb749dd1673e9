import { app } from '../../framework/app';
import type { Lookup, Place, ViewName, ViewTypes } from '../component-registry';
import { nameTemplates } from '../template-names';
import type { Area, AreaModule, AreaName, AreaRow } from './area';
import { coverWhile, loadPatiently } from './load-patiently';

declare module '../../framework/app' {
  interface Services {
    areas: AreaLoader;
  }
}

/** Loads the parts of the app that the first screen does without, each when something of it is needed first. */
export class AreaLoader {
  readonly #rows = new Map<string, AreaRow>();
  readonly #loading = new Map<string, Promise<{ default: Area }>>();
  readonly #loaded = new Set<string>();
  /** The server has other files by now, or the browser won't ask for one again: only loading the page anew helps. */
  needsNewPage = false;

  constructor(rows: Record<string, AreaRow>) {
    for (const [name, row] of Object.entries(rows)) {
      this.#rows.set(name, row);
      for (const place of getPlaces(row)) app.componentRegistry.reserveView(place, name);
    }
  }

  /** Gives what the index of an area exports. Fails when it can't be loaded; the next call tries again. */
  load<Name extends AreaName>(name: Name): Promise<AreaModule<Name>> {
    // The row's own import tells what it gives.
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
      await findServer();
      const module = await row.load().catch((error) => {
        this.needsNewPage = true;
        throw error;
      });
      enterArea(module.default);
      this.#loaded.add(name);
      return module;
    } catch (error) {
      this.#loading.delete(name);
      throw error;
    }
  }

  /** Whether these views can be made at once, with what else there is for their modules. */
  hasLoaded(places: Place[]): boolean {
    return !this.#findMissing(places).length;
  }

  /** Loads what `hasLoaded` misses. */
  async loadViews(places: Place[]): Promise<void> {
    await Promise.all(this.#findMissing(places).map((name) => this.#load(name)));
  }

  /** The same for a whole screen: the app is covered meanwhile, which the user sees when it takes long. */
  loadScreen(places: Place[]): Promise<void> {
    return coverWhile(this.loadViews(places));
  }

  /** A screen of a module has parts that the module can have variants of: its list, its header. */
  #findMissing(places: Place[]): string[] {
    const isNeeded = (view: Place) =>
      places.some(({ baseType, module }) =>
        view.module ? view.module === module : view.baseType === baseType,
      );
    const missing = [...this.#rows].filter(([name]) => !this.#loaded.has(name));
    return missing.filter(([, row]) => getPlaces(row).some(isNeeded)).map(([name]) => name);
  }

  // For what the user has just asked for

  /**
   * Gives what the index of an area exports. While that takes long the user sees it, and is asked whether to try
   * again when it fails. Gives nothing when the user has given up or gone to another screen meanwhile.
   */
  loadForUser<Name extends AreaName>(name: Name): Promise<AreaModule<Name> | undefined> {
    return loadPatiently(() => coverWhile(this.load(name)));
  }

  /** Gives the class of a view in the same way, whether it comes with an area or not. */
  async loadViewForUser<Name extends ViewName>(
    lookup: Name | Lookup<Name>,
  ): Promise<ViewTypes[Name] | undefined> {
    const place: Place = typeof lookup === 'string' ? { baseType: lookup } : lookup;
    const isThere =
      this.hasLoaded([place]) || (await loadPatiently(() => this.loadScreen([place]).then(() => true)));
    return isThere ? app.componentRegistry.getViewClass(lookup) : undefined;
  }

  // Ahead of need

  /** Fetches all areas while nothing else happens, so that a connection that is lost later costs no screen. */
  init(): void {
    app.events.once('app:view:change', () => this.#fetchNext([...this.#rows.keys()]));
  }

  #fetchNext([name, ...others]: string[]): void {
    if (!name) return;
    whenIdle(async () => {
      // Whoever needs the area later tries again, and hears of the failure.
      await this.#load(name).catch(() => {});
      this.#fetchNext(others);
    });
  }
}

function getPlaces({ views = [] }: AreaRow): Place[] {
  return views.map((view) => (typeof view === 'string' ? { baseType: view } : view));
}

/** Enters what an area brings wherever it is looked up. What an extension has put there stays. */
export function enterArea({ views = [], fields = [], templates = {}, start }: Area): void {
  for (const [name, template] of nameTemplates(Object.entries(templates))) {
    if (!app.template.has(name)) app.template.add(name, template);
  }
  for (const registration of [...views, ...fields]) app.componentRegistry.fillIn(registration);
  start?.();
}

/**
 * Browsers remember a script that they couldn't get, and fail at once the next time. So none is asked for without a
 * connection. A phone has all of them.
 */
async function findServer(): Promise<void> {
  if (import.meta.url.startsWith('http')) await fetch(import.meta.url, { method: 'HEAD', cache: 'no-store' });
}

/** Safari has no idle callbacks. */
function whenIdle(callback: () => void): void {
  if (window.requestIdleCallback) window.requestIdleCallback(callback);
  else setTimeout(callback, 200);
}
