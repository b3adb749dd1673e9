import { app } from '../../framework/app';
import type { RouteOptions, Step } from './step';

/** An address with the step and screen that it leads to. */
export interface ScreenAddress {
  /** Includes the "#". */
  url: string;
  /** Missing if no step matches the address. */
  stepDef?: Step;
  screenOptions?: RouteOptions;
}

export function readAddress(url: string): ScreenAddress {
  const address = url.replace(/^#/, '');
  const stepDef = app.stepRegistry.findStepByUrl(address);
  return { url: `#${address}`, stepDef, screenOptions: stepDef?.readScreenOptions(address) };
}
