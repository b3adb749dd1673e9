import { StaticView } from '../../ui/static-view';

/** Stands in the place of a dashlet that can't be made or drawn, so that the others work on. */
export class FailedDashletView extends StaticView {
  override template = 'dashlet-notice';
  override className = 'dashlet';
  readonly failed = true;
  /** Trying again leads to the same mistake. */
  readonly isFinal = true;
}
