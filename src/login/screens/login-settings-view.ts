import { StaticView } from '../../ui/static-view';

/** A screen with the form that names the server and the way to sign in there. */
export class LoginSettingsView extends StaticView {}
