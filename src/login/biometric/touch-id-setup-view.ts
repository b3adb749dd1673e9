import { TarvoView } from '../../ui/tarvo-view';

/** Offers to sign in with a finger or a face from now on. */
export class TouchIdSetupView extends TarvoView {
  override _stringType = 'touchid-setup';
}
