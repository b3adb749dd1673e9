import type { ScreenComponent } from '../../app/screens/screen-layout';
import type { OpenAgain, ScreenRequest, ViewRequest } from '../../app/screens/screen-options';
import { app } from '../../framework/app';
import { toPlain } from '../../framework/records/remembered-values';
import type { TarvoView } from '../../ui/tarvo-view';
import type { DraftPlace } from './drafts';
import type { Opening } from './openings';

/** The place of a screen on top of another one. */
export interface PlaceOnTop extends DraftPlace {
  /** Tells its draft apart from others. The screen keeps it even if one below doesn't return after a sync. */
  place: number;
  opening: Opening;
}

type RequestOnTop = Omit<Extract<ScreenRequest, ViewRequest>, 'isDynamic' | 'openAgain' | 'returnsWithBack'>;

/**
 * Opens a screen on top of the current one, to which the user returns after the app has closed both: `opening` says how. The
 * screen finds its place in its data, and can replace the opening there.
 */
export function openOnTop(
  opening: Opening,
  { data, ...request }: RequestOnTop,
  formerPlace?: number,
): ScreenComponent[] {
  const place = describePlace(opening, formerPlace);
  const openAgain = returnTo(place);
  return app.controller.loadScreen({ ...request, data: { ...data, place }, isDynamic: true, openAgain });
}

/** Undefined for a screen with an address. */
export function getPlaceOnTop({ options }: TarvoView): PlaceOnTop | undefined {
  // Only `openOnTop` sets it.
  return options.data?.place as PlaceOnTop | undefined;
}

function describePlace(opening: Opening, formerPlace?: number): PlaceOnTop {
  const { layoutManager } = app.controller;
  const { history } = app.navigation;
  const address = history.getCurrentUrl();
  const data = toPlain(history.getData(address));
  const place = formerPlace ?? layoutManager.getOpenings().length + 1;
  return { address, data, module: opening.module, isNew: false, place, opening };
}

export function returnTo(place: PlaceOnTop): OpenAgain {
  return async () => {
    const { openStored } = await app.areas.load('forms');
    await openStored(place.opening, place.place);
  };
}
