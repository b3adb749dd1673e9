import { app } from '../../framework/app';
import type { RouteOptions, Step } from './step';

/** An address with what it stands for. */
export interface ScreenAddress {
  /** With its "#". */
  url: string;
  /** Missing for an address that no step matches. */
  stepDef?: Step;
  screenOptions?: RouteOptions;
}

export function readAddress(url: string): ScreenAddress {
  const address = url.replace(/^#/, '');
  const stepDef = app.stepRegistry.findStepByUrl(address);
  return { url: `#${address}`, stepDef, screenOptions: stepDef?.readScreenOptions(address) };
}
