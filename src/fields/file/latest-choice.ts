import { LatestLoad } from '../../framework/utils/latest-load';

const choices = new WeakMap<object, Map<string, LatestLoad>>();

/**
 * Returns the preparation of the latest file that was selected for a field of a view. It belongs to the view, not to
 * the component, because the view can redraw its fields while a large picture is being scaled.
 */
export function getLatestChoice(view: object, field: string): LatestLoad {
  const ofView = choices.get(view) ?? new Map<string, LatestLoad>();
  choices.set(view, ofView);
  const choice = ofView.get(field) ?? new LatestLoad();
  ofView.set(field, choice);
  return choice;
}
