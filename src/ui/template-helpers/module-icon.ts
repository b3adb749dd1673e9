import { get } from 'lodash-es';
import { app } from '../../framework/app';
import type { ModuleMetadata } from '../../framework/metadata/metadata-types';
import { versionCompare } from '../../framework/utils';

/** The options of a template for a module's icon. */
export interface ModuleIconWishes {
  additionalClass?: string;
  /** Omits the colored background. */
  transparentBack?: boolean;
  /** Path of the icon in the configuration, for a module without its own icon. */
  iconKey?: string;
  iconLabel?: string;
}

/** The data of the template "icon-module". */
export interface ModuleIcon {
  module: string;
  iconClass?: string;
  additionalClass: string;
  /** Shows letters because there is no icon. */
  displayInitials?: boolean;
  iconLabel?: string;
  backgroundClass?: string;
  circled: boolean;
}

type ModuleLook = Pick<ModuleMetadata, 'display_type' | 'icon' | 'color'>;

/** Modules for which the app has its own icons, starting with a certain server version. */
const BUILT_IN_LOOKS: Record<string, ModuleLook & { since: string }> = {
  Maps: { display_type: 'icon', icon: 'qicon-map-pin', color: 'ocean', since: '12.3' },
};

/** Returns the icon, letters and colors of a module: the server's, or else the configured ones. */
export function getModuleIcon(module: string, wishes: ModuleIconWishes = {}): ModuleIcon {
  const { additionalClass = '' } = wishes;
  const look = app.config.ui.useMetadataIcons ? getLook(module) : undefined;
  if (!look) return { module, additionalClass, ...getConfiguredIcon(module, wishes), circled: false };
  return {
    module,
    additionalClass,
    ...getIcon(module, look, additionalClass),
    ...getGround(look, wishes),
  };
}

function getLook(module: string): ModuleLook | undefined {
  const own: ModuleLook | undefined = app.metadata.getModule(module);
  if (own?.display_type) return own;
  const builtIn = BUILT_IN_LOOKS[module];
  return builtIn && isServerSince(builtIn.since) ? builtIn : undefined;
}

/** Whether the server is known to have this version or a later one. */
export function isServerSince(version: string | number): boolean {
  const present = app.metadata.getServerInfo().version;
  return Boolean(present) && versionCompare(present, version, '>=');
}

function getIcon(
  module: string,
  { display_type, icon }: ModuleLook,
  additionalClass: string,
): Partial<ModuleIcon> {
  if (display_type === 'icon') return { iconClass: `qicon ${icon || 'qicon-default-module-lg'}` };
  if (display_type !== 'abbreviation') return {};
  return {
    additionalClass: `${additionalClass} label-module--abbreviation`,
    displayInitials: true,
    iconLabel: app.lang.getAppListStrings('moduleIconList')[module],
  };
}

function getGround({ color }: ModuleLook, { transparentBack }: ModuleIconWishes) {
  if (transparentBack) return { backgroundClass: 'label-module--bg-transparent', circled: false };
  return { backgroundClass: color ? `label-module-color-${color}` : 'gray80', circled: true };
}

function getConfiguredIcon(module: string, { iconKey, iconLabel }: ModuleIconWishes): Partial<ModuleIcon> {
  const { displayInitials, icons } = app.config.ui;
  return {
    iconClass: icons.modules[module] ?? getIconClass(iconKey),
    displayInitials: displayInitials && !iconKey,
    iconLabel,
  };
}

/** The classes of an icon, by its path in the configuration, such as "actions.edit". */
export function getIconClass(path = ''): string | undefined {
  const classes: unknown = get(app.config.ui.icons, path);
  return typeof classes === 'string' ? classes : undefined;
}

/** A two-letter abbreviation for a module. */
export function getModuleInitials(module: string): string {
  return abbreviate(app.lang.getAppListStrings('moduleIconList')[module] || app.lang.getModuleName(module));
}

/** The initials of the first two words, or the first letters of a single word. */
export function abbreviate(name: string): string {
  const space = name.indexOf(' ');
  return space < 0 ? name.slice(0, 2) : name.charAt(0) + name.charAt(space + 1);
}
