/** What decides how a field shows itself. */
export interface FieldSituation {
  /** The view whose template is wanted: "edit", "detail", "list" ... */
  viewName: string;
  /** What the field does now; not set before its first render. */
  action?: string;
  /** Name and action of the view that owns the field. */
  view: { name: string; action: string };
  /** The view to fall back to where the user has no access. */
  fallbacks: Record<string, string>;
  hasAccess: (action: string) => boolean;
}

/** What a field does, and the view whose template it takes; both empty where the user may not even see it. */
export interface FieldViewChoice {
  viewName: string;
  action: string;
}

/** Finds the nearest thing to what is wanted that the user may do with a field. */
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
