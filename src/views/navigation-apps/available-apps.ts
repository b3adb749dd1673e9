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

/** What can show addresses on this device: the app's own map first, then the apps that are installed. */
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

/** A page can't find out which apps there are. */
async function isInstalled({ scheme }: NavigationApp): Promise<boolean> {
  return scheme === WEB || (app.isNative && app.deviceServices._canOpenExternalApplication(scheme));
}
