import { castArray, countBy, uniq } from 'lodash-es';
import { app } from '../../framework/app';
import { logError } from '../logger';
import { builtInRoutes } from './route-table';
import type { Route, Step, StepFlags, UpMapping } from './step';

declare module '../../framework/app' {
  interface Services {
    stepRegistry: StepRegistry;
  }
}

export interface StepDefinition extends StepFlags {
  name: string;
  /** Continues the address of the steps before it. */
  url: string;
}

/** A route as it is added: one step with the route's name and flags, or several that continue each other's address. */
export interface RouteDefinition extends Partial<Omit<Route, 'name' | 'route'>>, StepFlags {
  name: string;
  steps: string | StepDefinition[];
}

/** Names of steps to the steps whose Up leads to them. */
export interface UpNavigationMap {
  [step: string]: UpNavigationMap & { mappedOptions?: UpMapping };
}

export interface AddRoutesOptions {
  upNavigationMap?: UpNavigationMap;
  /** The routes are the app's own. */
  isInternal?: boolean;
}

/** Every address that the app knows. */
export class StepRegistry {
  /** In the order in which they are tried. */
  steps: Step[] = [];
  readonly stepsHash = new Map<string, Step>();

  /** Adds the app's own routes, once. */
  init(): void {}

  /** Adds routes. They are tried before those that are there already. */
  addRoutes(_routes: RouteDefinition | RouteDefinition[], _options: AddRoutesOptions = {}): void {}

  /** The first step that an address without "#" fits. */
  findStepByUrl(url: string): Step | undefined {
    return this.steps.find((step) => step.checkUrlMatch(url));
  }

  getRoutes(): Route[] {
    return uniq(this.steps.map(({ route }) => route));
  }
}
