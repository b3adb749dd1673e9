import { app } from '../../framework/app';
import { NavigationInitiator } from '../navigation/navigation-initiator';

/** What a link can set up: a server to sign in to and a screen to open there. Missing values are empty. */
export interface DeepLinkSettings {
  serverUrl: string;
  loginName: string;
  /** The screen's address with "#", which alone stands for none. */
  pageUrl: string;
  ssoOption: string;
  useHttps: string;
}

/** Opens the screen of a link. A link to another server leads to the sign-in there first. */
export async function configure(settings: DeepLinkSettings): Promise<void> {
  const { serverUrl, pageUrl } = settings;
  const url = pageUrl.replace('#', '');
  const isSameServer = !serverUrl && (app.isNative || Boolean(url));
  if (!isSameServer) await app.loginManager.reconfigure(settings);
  app.controller.navigate({ url: url || app.router.DEFAULT_ROUTE, initiator: NavigationInitiator.CONFIGURE });
}
