import { app } from '../../framework/app';
import type { ScreenOptions } from '../screens/screen-options';
import { compilePattern, fillPattern } from './route-pattern';

/** Kinds of steps. They determine where Up leads. */
export const StepTypes = { LIST: 'LIST', DETAIL: 'DETAIL', ACTION: 'ACTION' } as const;

export type StepType = keyof typeof StepTypes;

/** Screen options from a route. Members that the app doesn't know are for the route's own handler. */
export type RouteOptions = ScreenOptions & Record<string, unknown>;

/** Converts the options of a screen to those of the screen above: either new names for them, or a function. */
export type UpMapping = Record<string, string> | ((options: RouteOptions) => RouteOptions);

/** What all steps of a route share. */
export interface Route {
  name: string;
  /** The pattern of the last step. */
  route: string;
  /** Receives the parameters of the address in order. Missing ones are undefined. */
  getScreenOptions: (...parameters: (string | undefined)[]) => RouteOptions;
  /** Runs instead of loading a screen. */
  handler?: (options: RouteOptions) => void;
}

export interface StepFlags {
  /** False removes the step from the history when the user moves on. */
  trackingEnabled?: boolean;
  /** False hides the step from the browser's history. */
  isBrowsable?: boolean;
  loginRequired?: boolean;
  stepType?: StepType;
}

interface NamedFlags extends StepFlags {
  name: string;
}

/** A kind of address that the app knows. */
export class Step {
  readonly name: string;
  readonly route: Route;
  readonly url: { tpl: string; regexp: RegExp };
  readonly trackingEnabled: boolean;
  readonly isBrowsable: boolean;
  readonly loginRequired: boolean;
  readonly stepType?: StepType;
  /** An extension has added the step. */
  readonly isCustomStep: boolean;
  up?: { name: string; mappedOptions?: UpMapping };

  constructor(
    { name, stepType, trackingEnabled = true, isBrowsable = true, loginRequired = true }: NamedFlags,
    pattern: string,
    route: Route,
    isCustomStep = false,
  ) {
    this.name = name;
    this.stepType = stepType;
    this.trackingEnabled = trackingEnabled;
    this.isBrowsable = isBrowsable;
    this.loginRequired = loginRequired;
    this.url = { tpl: pattern, regexp: compilePattern(pattern) };
    this.route = route;
    this.isCustomStep = isCustomStep;
  }

  checkUrlMatch(url: string): boolean {
    return this.url.regexp.test(url);
  }

  /** Reads the screen options from an address of this step. */
  readScreenOptions(url: string): RouteOptions {
    return this.route.getScreenOptions(...this.readParameters(url));
  }

  /** Reads the parts of an address that differ, in order. */
  readParameters(url: string): (string | undefined)[] {
    return this.url.regexp.exec(url)?.slice(1) ?? [];
  }

  buildUrlFromTemplate(options: ScreenOptions): string {
    return fillPattern(this.url.tpl, options);
  }

  setUpNavigation(name?: string, mappedOptions?: UpMapping): void {
    if (name) this.up = { name, mappedOptions };
  }

  /** Returns the step that Up leads to when the history has none. */
  getUpStep(): Step | null {
    return (this.up && app.stepRegistry.stepsHash.get(this.up.name)) ?? null;
  }

  /** Returns the options of the screen above. */
  getMappedUpOptions(options: RouteOptions): RouteOptions {
    const mapping = this.up?.mappedOptions;
    if (!mapping) return options;
    if (typeof mapping === 'function') return mapping(options);
    return Object.fromEntries(Object.entries(mapping).map(([own, above]) => [above, options[own]]));
  }
}
