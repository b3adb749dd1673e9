import { castArray, countBy, isPlainObject, uniq } from 'lodash-es';
import { logError } from '../logger';
import { joinPatterns } from './route-pattern';
import { builtInRoutes } from './route-table';
import { type Route, Step, type StepFlags, type UpMapping } from './step';
import { upNavigationMap as builtInUpNavigation } from './up-navigation';

declare module '../../framework/app' {
  interface Services {
    stepRegistry: StepRegistry;
  }
}

export interface StepDefinition extends StepFlags {
  name: string;
  /** Continues the address of the previous steps. */
  url: string;
}

/**
 * A route to register. It has either one step with the route's name and flags, or several steps that build on each
 * other's address.
 */
export interface RouteDefinition extends Partial<Omit<Route, 'name' | 'route'>>, StepFlags {
  name: string;
  steps: string | StepDefinition[];
}

/** Maps the name of a step to the steps below it. Up leads from those to this step. */
export interface UpNavigationMap {
  /** How to convert the options of this step to those of the step above. */
  mappedOptions?: UpMapping;
  [step: string]: UpNavigationMap | UpMapping | undefined;
}

export interface AddRoutesOptions {
  upNavigationMap?: UpNavigationMap;
  /** The routes belong to the app, not to an extension. */
  isInternal?: boolean;
}

interface UpLink {
  name: string;
  parent: string;
  mappedOptions?: UpMapping;
}

/** All routes that the app knows. */
export class StepRegistry {
  /** In matching order. */
  steps: Step[] = [];
  readonly stepsHash = new Map<string, Step>();
  #isReady = false;

  /** Registers the app's own routes. Later calls do nothing. */
  init(): void {
    if (this.#isReady) return;
    this.#isReady = true;
    this.addRoutes(builtInRoutes, { upNavigationMap: builtInUpNavigation, isInternal: true });
  }

  /** Registers routes. They take precedence over existing ones. */
  addRoutes(
    routes: RouteDefinition | RouteDefinition[],
    { upNavigationMap = {}, isInternal = false }: AddRoutesOptions = {},
  ): void {
    const added = castArray(routes).flatMap((route) => createSteps(route, !isInternal));
    const steps = [...added, ...this.steps];
    const links = readUpNavigation(upNavigationMap);
    checkNames(steps, links);
    this.steps = steps;
    for (const step of added) this.stepsHash.set(step.name, step);
    for (const { name, parent, mappedOptions } of links) {
      this.stepsHash.get(name)?.setUpNavigation(parent, mappedOptions);
    }
  }

  /** Returns the first step that matches an address without "#". */
  findStepByUrl(url: string): Step | undefined {
    return this.steps.find((step) => step.checkUrlMatch(url));
  }

  getRoutes(): Route[] {
    return uniq(this.steps.map(({ route }) => route));
  }
}

function createSteps(definition: RouteDefinition, isCustomStep: boolean): Step[] {
  const { name, steps, getScreenOptions = () => ({}), handler, ...flags } = definition;
  const definitions = typeof steps === 'string' ? [{ ...flags, name, url: steps }] : steps;
  const patterns = definitions.map((_step, index) =>
    joinPatterns(definitions.slice(0, index + 1).map(({ url }) => url)),
  );
  const route = { name, route: patterns.at(-1) ?? '', getScreenOptions, handler };
  return definitions.map((step, index) => new Step(step, patterns[index] ?? '', route, isCustomStep));
}

function readUpNavigation(map: UpNavigationMap, parent?: string): UpLink[] {
  return Object.entries(map).flatMap(([name, below]) => {
    if (name === 'mappedOptions' || !isSteps(below)) return [];
    const { mappedOptions } = below;
    return [...(parent ? [{ name, parent, mappedOptions }] : []), ...readUpNavigation(below, name)];
  });
}

/** All members except "mappedOptions" are steps. */
function isSteps(value: UpNavigationMap[string]): value is UpNavigationMap {
  return isPlainObject(value);
}

function checkNames(steps: Step[], links: UpLink[]): void {
  const uses = countBy(steps, 'name');
  const duplicates = Object.keys(uses).filter((name) => uses[name] !== 1);
  const strangers = links.flatMap(({ name, parent }) => [name, parent]).filter((name) => !(name in uses));
  for (const name of duplicates) logError(`duplicate step name "${name}"`);
  for (const name of strangers) logError(`unknown step name "${name}"`);
  if (duplicates.length || strangers.length) throw new Error('Routes config is invalid');
}
