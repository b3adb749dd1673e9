import { injectEventInterceptor, vibrateOnTap } from '../app/utils/events';
import { app } from '../framework/app';
import type { DomEvents } from '../framework/components/element-owner';

/** Makes Android devices vibrate after the gestures that the configuration lists. */
export function addVibration(events: DomEvents, component: object): DomEvents {
  if (!app.platform.android) return events;
  return Object.keys(app.config.ui.vibrateOn).reduce<DomEvents>(
    (map, gesture) => injectEventInterceptor(map, gesture, component, vibrateOnTap),
    events,
  );
}
