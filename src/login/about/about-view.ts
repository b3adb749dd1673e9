import { StaticView } from '../../ui/static-view';

/** Says which versions the app and the server have, and whom to ask for help. */
export class AboutView extends StaticView {
  override _stringType = 'about';
}
