import type { Area } from '../../ui/areas/area';

export { enter } from './enter';
export { signInAtIdentityService } from './identity-service';
export { signInOnPage, signOutOnPage } from './server-pages';

/** Signing in and out on external pages: those of an identity service, or the server's own. */
const externalLogin: Area = {};
export default externalLogin;
