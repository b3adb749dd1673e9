import { app } from '../../framework/app';
import { NavigationInitiator } from '../navigation/navigation-initiator';

/** Settings of a link: the server to sign in to and the screen to open there. Missing values are empty strings. */
export interface DeepLinkSettings {
  serverUrl: string;
  loginName: string;
  /** The screen's address, starting with "#". A single "#" means no screen. */
  pageUrl: string;
  ssoOption: string;
  useHttps: string;
}

/**
 * Opens the screen of a link. If the link names another server, the user signs in there first. If they stay where they are, the
 * default screen opens: the same address would be another record there.
 */
export async function configure(settings: DeepLinkSettings): Promise<void> {
  const { serverUrl, pageUrl } = settings;
  const url = pageUrl.replace('#', '');
  const isSameServer = !serverUrl && (app.isNative || Boolean(url));
  if (!isSameServer && !(await app.loginManager.reconfigure(settings))) return;
  // Web pages stay at their own server, whatever a link for the app names.
  const isThere = !app.isNative || app.loginManager.isServerOfLink(serverUrl);
  app.controller.navigate({
    url: (isThere && url) || app.router.DEFAULT_ROUTE,
    initiator: NavigationInitiator.CONFIGURE,
  });
}
