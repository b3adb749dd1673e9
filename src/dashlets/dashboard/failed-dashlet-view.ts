import { StaticView } from '../../ui/static-view';

/** Replaces a dashlet that can't be created or drawn, so that the others still work. */
export class FailedDashletView extends StaticView {
  override template = 'dashlet-notice';
  override className = 'dashlet';
  readonly failed = true;
  /** Trying again would cause the same error. */
  readonly isFinal = true;
}
