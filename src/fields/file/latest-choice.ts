import { LatestLoad } from '../../framework/utils/latest-load';

const choices = new WeakMap<object, Map<string, LatestLoad>>();

/**
 * The preparation of the file that was chosen last for a field of a view. It doesn't belong to the component: the view can
 * draw its fields again while a large picture is being scaled.
 */
export function getLatestChoice(view: object, field: string): LatestLoad {
  const ofView = choices.get(view) ?? new Map<string, LatestLoad>();
  choices.set(view, ofView);
  const choice = ofView.get(field) ?? new LatestLoad();
  ofView.set(field, choice);
  return choice;
}
