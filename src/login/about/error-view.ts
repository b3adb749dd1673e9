import { StaticView } from '../../ui/static-view';

/** Stands in the place of a screen that can't be shown. */
export class ErrorView extends StaticView {
  override _stringType = 'error';
}
