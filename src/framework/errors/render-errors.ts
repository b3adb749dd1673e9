import { app } from '../app';

/** The component that failed to render. */
export interface FailedComponent {
  name?: string;
  module?: string;
}

interface RenderErrorTexts {
  title: string;
  messages: string[];
  level?: 'warning';
}

const CONTACT_SUPPORT = 'ERR_CONTACT_TECH_SUPPORT';

/**
 * The messages for the user, by what was being rendered. Numbered placeholders are filled with the field's or module's
 * name.
 */
const TEXTS: Record<string, RenderErrorTexts> = {
  _renderHtml: { title: 'ERR_RENDER_FAILED_TITLE', messages: ['ERR_RENDER_FAILED_MSG', CONTACT_SUPPORT] },
  _renderField: {
    title: 'ERR_RENDER_FIELD_FAILED_TITLE',
    messages: ['ERR_RENDER_FIELD_FAILED_MSG', CONTACT_SUPPORT],
  },
  view_render_denied: {
    title: 'ERR_NO_VIEW_ACCESS_TITLE',
    messages: ['ERR_NO_VIEW_ACCESS_MSG'],
    level: 'warning',
  },
  layout_render: { title: 'ERR_LAYOUT_RENDER_TITLE', messages: ['ERR_LAYOUT_RENDER_MSG'] },
};

/** What these messages say about a component that belongs to no module. */
const WITHOUT_MODULE: Record<string, string> = {
  ERR_RENDER_FAILED_MSG: 'ERR_RENDER_SCREEN_FAILED_MSG',
  ERR_LAYOUT_RENDER_MSG: 'ERR_RENDER_SCREEN_FAILED_MSG',
};

const OTHER: RenderErrorTexts = {
  title: 'ERR_GENERIC_TITLE',
  messages: ['ERR_INTERNAL_ERR_MSG', CONTACT_SUPPORT],
};

/** Tells the user that a part of the screen can't be shown, and why. */
export function showRenderError(component: FailedComponent, kind: string, field?: { name?: string }): void {
  const { title, messages, level = 'error' } = TEXTS[kind] ?? OTHER;
  if (!TEXTS[kind]) {
    app.logger.error(
      `handleRenderError called for render error caught in ${kind}, but we have no corresponding handler!`,
    );
  }
  const name =
    kind === '_renderField' ? field?.name : app.lang.getModuleName(component.module ?? '', { plural: true });
  app.alert.show(`render_error_${component.module}_${component.name}`, {
    level,
    title: app.lang.get(title),
    messages: messages.map((label) =>
      app.lang.get((!name && WITHOUT_MODULE[label]) || label, undefined, [name]),
    ),
  });
}
