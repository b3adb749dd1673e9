import { get } from 'lodash-es';
import { app } from '../../framework/app';
import type { ModuleMetadata } from '../../framework/metadata/metadata-types';
import { versionCompare } from '../../framework/utils';

/** What a template asks of a module's icon. */
export interface ModuleIconWishes {
  additionalClass?: string;
  /** Leaves out the coloured ground. */
  transparentBack?: boolean;
  /** Path of the icon in the configuration, for a module that has none of its own. */
  iconKey?: string;
  iconLabel?: string;
}

/** The data of the template "icon-module". */
export interface ModuleIcon {
  module: string;
  iconClass?: string;
  additionalClass: string;
  /** Shows letters when there is no icon. */
  displayInitials?: boolean;
  iconLabel?: string;
  backgroundClass?: string;
  circled: boolean;
}

type ModuleLook = Pick<ModuleMetadata, 'display_type' | 'icon' | 'color'>;

/** Modules that the app knows by itself, from a version of the server on. */
const BUILT_IN_LOOKS: Record<string, ModuleLook & { since: string }> = {
  Maps: { display_type: 'icon', icon: 'qicon-map-pin', color: 'ocean', since: '12.3' },
};

/** Chooses icon, letters and colours of a module: those that the server names, else the configured ones. */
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

/** Whether the server is known to be of that version or a later one. */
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

/** The classes of an icon, by its path in the configuration: "actions.edit". */
export function getIconClass(path = ''): string | undefined {
  const classes: unknown = get(app.config.ui.icons, path);
  return typeof classes === 'string' ? classes : undefined;
}

/** Two letters for a module. */
export function getModuleInitials(module: string): string {
  return abbreviate(app.lang.getAppListStrings('moduleIconList')[module] || app.lang.getModuleName(module));
}

/** The initials of the first two words, or the beginning of the only one. */
export function abbreviate(name: string): string {
  const space = name.indexOf(' ');
  return space < 0 ? name.slice(0, 2) : name.charAt(0) + name.charAt(space + 1);
}
