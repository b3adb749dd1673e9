import { app } from '../app';

/** Whether the user may create records of the module with this app. */
export function canCreateModule(module: string): boolean {
  const { nonCreatableModules } = app.config.modules;
  const isKnown = app.metadata.getModuleNames().includes(module);
  const isAllowed = isKnown && app.acl.hasAccess('create', module);
  return isAllowed && !nonCreatableModules.includes(module);
}

/** Whether the user may create a record that is related to another one through this link. */
export function canCreateRelated(module: string, parentModule: string, link: string): boolean {
  return canCreateModule(module) && Boolean(app.subpanelUtils.getSubpanel(parentModule, link).creatable);
}

export function canLinkRelated(parentModule: string, link: string): boolean {
  return Boolean(app.subpanelUtils.getSubpanel(parentModule, link).linkable);
}

export function canUnlinkRelated(parentModule: string, link: string): boolean {
  return Boolean(app.subpanelUtils.getSubpanel(parentModule, link).unlinkable);
}
