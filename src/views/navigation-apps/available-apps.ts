import { app } from '../../framework/app';
import { encode, type NavigationApp } from './map-address';

/** Every phone has a browser. */
const WEB = 'http://';

const getWazeUrl = (destination: string, showDirections: boolean) =>
  `http://www.waze.com/ul?q=${encode(destination)}${showDirections ? '&navigate=yes' : ''}`;

interface AppRow extends NavigationApp {
  platform: 'ios' | 'android';
}

const rows: AppRow[] = [
  { platform: 'ios', name: 'Apple Maps', scheme: WEB, host: 'maps.apple.com' },
  { platform: 'ios', name: 'Google Maps', scheme: 'comgooglemaps://' },
  { platform: 'ios', name: 'Waze', scheme: 'waze://', getUrl: getWazeUrl },
  { platform: 'android', name: 'Google Maps', scheme: WEB, host: 'maps.google.com' },
  { platform: 'android', name: 'Waze', scheme: 'com.waze', getUrl: getWazeUrl },
];

/** The apps that can show addresses on this device: the app's own map, then the installed apps. */
export async function getAvailableApps(): Promise<NavigationApp[]> {
  const platform = app.platform.ios ? 'ios' : 'android';
  const candidates = rows.filter((row) => row.platform === platform);
  const answers = await Promise.all(candidates.map(isInstalled));
  const own = { name: app.lang.get('LBL_MAPS_PROVIDER'), scheme: '' };
  return [
    ...(app.supportedFeatures.maps ? [own] : []),
    ...candidates.filter((_app, index) => answers[index]),
  ];
}

/** A web page can't check which apps are installed. */
async function isInstalled({ scheme }: NavigationApp): Promise<boolean> {
  return scheme === WEB || (app.isNative && app.deviceServices._canOpenExternalApplication(scheme));
}
