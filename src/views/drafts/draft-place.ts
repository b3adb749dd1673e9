import type { ScreenComponent } from '../../app/screens/screen-layout';
import type { OpenAgain, ScreenRequest, ViewRequest } from '../../app/screens/screen-options';
import { app } from '../../framework/app';
import { toPlain } from '../../framework/records/remembered-values';
import type { TarvoView } from '../../ui/tarvo-view';
import type { DraftPlace, Opening } from './drafts';

/** The place of a screen on top of another one. */
export interface PlaceOnTop extends DraftPlace {
  /** Tells its draft apart from others. The screen keeps it even if one below doesn't return after a sync. */
  place: number;
  opening: Opening;
}

type RequestOnTop = Omit<Extract<ScreenRequest, ViewRequest>, 'isDynamic' | 'openAgain' | 'returnsWithBack'>;

/**
 * Opens a screen on top of the current one, to which the user returns after the app has closed both: `opening` says how. The
 * screen finds its place in its data.
 */
export function openOnTop(opening: Opening, { data, ...request }: RequestOnTop): ScreenComponent[] {
  const place = describePlace(opening);
  const openAgain = returnTo(place);
  return app.controller.loadScreen({ ...request, data: { ...data, place }, isDynamic: true, openAgain });
}

/** Undefined for a screen with an address. */
export function getPlaceOnTop({ options }: TarvoView): PlaceOnTop | undefined {
  // Only `openOnTop` sets it.
  return options.data?.place as PlaceOnTop | undefined;
}

function describePlace({ place: former, ...opening }: Opening): PlaceOnTop {
  const { layoutManager } = app.controller;
  const { history } = app.navigation;
  const address = history.getCurrentUrl();
  const data = toPlain(history.getData(address));
  const place = former ?? layoutManager.getOpenings().length + 1;
  return { address, data, module: opening.module, isNew: false, place, opening };
}

export function returnTo(screen: Pick<PlaceOnTop, 'place' | 'opening'>): OpenAgain {
  return async () => {
    const { openStored } = await app.areas.load('forms');
    await openStored({ ...screen.opening, place: screen.place });
  };
}

/** The screen below may show something of what was saved on top of it. A form there goes on by itself. */
export function reloadBelow(): void {
  const layout = app.controller.layoutManager.getRecordLayout();
  const isForm = layout?._components.some((view) => view.isEditView());
  if (!isForm) layout?.loadData({ forceFetch: true });
}
