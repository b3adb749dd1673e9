import { app } from '../../app';
import type { ComponentDefinition, LayoutMetadata, Subpanel } from '../../metadata/metadata-types';
import { membersOf } from '../../utils/members';
import { getRelatedModule, getRelationship } from './module-links';

/** The complete subpanels of each layout. */
let completed = new WeakMap<LayoutMetadata, Subpanel[]>();

/**
 * Runs after each sync, because the user's modules may have changed. Each module's subpanels are only completed when
 * they are used: most modules are never opened.
 */
export function initSubpanels(): void {
  completed = new WeakMap();
}

/**
 * Sets the possible actions of a module's subpanels, and leaves out those whose records the user can't see. The
 * metadata keeps them, because the next user may see them. Includes hidden modules, because a link can lead to their
 * records.
 */
function completeSubpanels(module: string, subpanels: Subpanel[]): Subpanel[] {
  const modules = [...app.metadata.getModuleNames({ filter: 'visible' }), 'Users'];
  return subpanels.filter((subpanel) => {
    const relatedModule = getRelatedModule(module, subpanel.context.link);
    if (!relatedModule || !modules.includes(relatedModule)) return false;
    completeSubpanel(subpanel, relatedModule, Boolean(getRelationship(module, subpanel.context.link)));
    return true;
  });
}

function completeSubpanel(subpanel: Subpanel, module: string, hasRelationship: boolean): void {
  const { nonCreatableModules, nonLinkableModules } = app.config.modules;
  const { canCreate, creatable, canLink, linkable, unlinkable } = subpanel;
  const allowsCreation = (canCreate ?? creatable) === undefined || Boolean(canCreate || creatable);
  const allowsLinking = (canLink ?? linkable) === undefined || Boolean(canLink || linkable);
  subpanel.module = module;
  subpanel.creatable = allowsCreation && !nonCreatableModules.includes(module);
  subpanel.linkable = hasRelationship && allowsLinking && !nonLinkableModules.includes(module);
  subpanel.unlinkable = unlinkable ?? true;
}

export function getSubpanels(module: string): Subpanel[] {
  const layout = app.metadata.getModule(module, 'layouts')?.subpanels?.meta;
  if (!Array.isArray(layout?.components)) return [];
  const subpanels = completed.get(layout) ?? completeSubpanels(module, layout.components.filter(isSubpanel));
  completed.set(layout, subpanels);
  return subpanels;
}

/** The subpanel of a link, or an empty object, which allows no actions. */
export function getSubpanel(module: string, link: string): Partial<Subpanel> {
  return getSubpanels(module).find((subpanel) => subpanel.context.link === link) ?? {};
}

export function hasLinkableSubpanels(subpanels: Subpanel[]): boolean {
  return subpanels.some(({ linkable, module }) => linkable && module && app.acl.hasAccess('list', module));
}

export function hasCreatableSubpanels(subpanels: Subpanel[]): boolean {
  return subpanels.some(
    ({ creatable, module }) => creatable && module && app.acl.hasAccess('create', module),
  );
}

function isSubpanel(component: ComponentDefinition): component is Subpanel {
  return typeof membersOf(component.context).link === 'string';
}

/** Functions for the related records that a module shows. */
export const subpanelUtils = {
  initSubpanels,
  hasLinkableSubpanels,
  hasCreatableSubpanels,
  getSubpanels,
  getSubpanel,
};

declare module '../../app' {
  interface Services {
    subpanelUtils: typeof subpanelUtils;
  }
}
