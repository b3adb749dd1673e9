/** What determines how a field is shown. */
export interface FieldSituation {
  /** The view whose template is requested: "edit", "detail", "list" ... */
  viewName: string;
  /** The field's current action; undefined before the first render. */
  action?: string;
  /** Name and action of the view that owns the field. */
  view: { name: string; action: string };
  /** For each view, the one to use instead if the user has no access. */
  fallbacks: Record<string, string>;
  hasAccess: (action: string) => boolean;
}

/** A field's action, and the view whose template it uses. Both are empty if the user may not see the field. */
export interface FieldViewChoice {
  viewName: string;
  action: string;
}

/** Finds the closest match to the requested view that the user has access to. */
export function chooseFieldView(situation: FieldSituation): FieldViewChoice {
  const { view, fallbacks, hasAccess } = situation;
  const ownAction = view.action === view.name ? '' : view.action;
  let action = situation.action || ownAction || situation.viewName;
  let viewName = action === 'disabled' && situation.viewName === 'edit' ? action : situation.viewName;
  while (viewName && !hasAccess(action)) {
    viewName = fallbacks[viewName] ?? '';
    action = viewName;
  }
  return { viewName, action };
}
