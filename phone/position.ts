import { leaveAppFor } from './app-switch.ts';
import { getSetting, type PhoneSettings } from './settings.ts';

type Place = PhoneSettings['place'];

const PLACES: Partial<Record<Place, [latitude: number, longitude: number]>> = {
  porto: [41.1579, -8.6291],
  london: [51.5074, -0.1278],
};

/** The browser's error codes for a refused or unknown position. */
const FAILURES: Partial<Record<Place, number>> = { refused: 1, unknown: 2 };

/** Uses the position from the phone's settings. Without one, asks the browser. */
export function imitatePosition(): void {
  const { geolocation } = navigator;
  const askBrowser = geolocation?.getCurrentPosition.bind(geolocation);
  if (!askBrowser) return;
  geolocation.getCurrentPosition = async (onSuccess, onError, options) => {
    // The phone asks whether the app may know.
    await leaveAppFor(() => {});
    const place = getSetting('place') ?? 'real';
    const [latitude, longitude] = PLACES[place] ?? [];
    const code = FAILURES[place];
    if (latitude !== undefined && longitude !== undefined) {
      onSuccess({ coords: { latitude, longitude } } as GeolocationPosition);
    } else if (code) onError?.({ code, message: place } as GeolocationPositionError);
    else askBrowser(onSuccess, onError, options);
  };
}
