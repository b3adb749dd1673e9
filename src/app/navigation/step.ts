import { app } from '../../framework/app';
import type { ScreenOptions } from '../screens/screen-options';
import { compilePattern, fillPattern } from './route-pattern';

/** Kinds of step. They decide where Up leads. */
export const StepTypes = { LIST: 'LIST', DETAIL: 'DETAIL', ACTION: 'ACTION' } as const;

export type StepType = keyof typeof StepTypes;

/** Screen options as a route makes them; members that the app doesn't know are for the route's own handler. */
export type RouteOptions = ScreenOptions & Record<string, unknown>;

/** How the options of the screen above follow from a screen's own: new names for them, or a function. */
export type UpMapping = Record<string, string> | ((options: RouteOptions) => RouteOptions);

/** What the steps of a route share. */
export interface Route {
  name: string;
  /** The pattern of its last step. */
  route: string;
  /** Takes the parameters in the address, in their order; those missing there are undefined. */
  getScreenOptions: (...parameters: (string | undefined)[]) => RouteOptions;
  /** Does something else than load a screen. */
  handler?: (options: RouteOptions) => void;
}

export interface StepFlags {
  /** False: the step leaves the history when the user moves on. */
  trackingEnabled?: boolean;
  /** False: the browser's history doesn't show the step. */
  isBrowsable?: boolean;
  loginRequired?: boolean;
  stepType?: StepType;
}

interface NamedFlags extends StepFlags {
  name: string;
}

/** One kind of address that the app knows. */
export class Step {
  readonly name: string;
  readonly route: Route;
  readonly url: { tpl: string; regexp: RegExp };
  readonly trackingEnabled: boolean;
  readonly isBrowsable: boolean;
  readonly loginRequired: boolean;
  readonly stepType?: StepType;
  /** Added by an extension. */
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

  /** What the screen at an address of this step is loaded from. */
  readScreenOptions(url: string): RouteOptions {
    const [, ...parameters] = this.url.regexp.exec(url) ?? [];
    return this.route.getScreenOptions(...parameters);
  }

  buildUrlFromTemplate(options: ScreenOptions): string {
    return fillPattern(this.url.tpl, options);
  }

  setUpNavigation(name?: string, mappedOptions?: UpMapping): void {
    if (name) this.up = { name, mappedOptions };
  }

  /** The step that Up leads to when the history doesn't tell. */
  getUpStep(): Step | null {
    return (this.up && app.stepRegistry.stepsHash.get(this.up.name)) ?? null;
  }

  /** The options of the screen above. */
  getMappedUpOptions(options: RouteOptions): RouteOptions {
    const mapping = this.up?.mappedOptions;
    if (!mapping) return options;
    if (typeof mapping === 'function') return mapping(options);
    return Object.fromEntries(Object.entries(mapping).map(([own, above]) => [above, options[own]]));
  }
}
