import { getBiometry } from '../../app/device/biometry';
import { app } from '../../framework/app';
import { getFieldLabel } from '../../framework/components/field-settings';
import type { ViewField } from '../../framework/metadata/metadata-types';

/** A setting that is on or off. */
interface SettingSwitch {
  name: string;
  label: string;
  /** What the setting does, below the label. */
  description?: string;
  className?: string;
}

interface OwnSwitch {
  name: string;
  className: string;
  isOffered(): boolean;
  describe(): Pick<SettingSwitch, 'label' | 'description'>;
}

/** Switches that depend on the phone and the server. */
const OWN: OwnSwitch[] = [
  {
    name: 'offline',
    className: 'offline-toggle',
    isOffered() {
      const { enabled, debug } = app.config.offline;
      const isAllowed = app.config.offlineEnabled || debug.ignoreEnabled;
      return Boolean(enabled && isAllowed && app.supportedFeatures.offline);
    },
    describe: () => ({ label: app.lang.get('LBL_OFFLINE_MODE') }),
  },
  {
    name: 'touchId',
    className: 'touchid-toggle',
    isOffered: () => app.localSecurityManager.isTouchIdAuthenticationSupported(),
    describe: () => ({ label: app.lang.get('LBL_ENABLE_TOUCHID', undefined, getBiometry()) }),
  },
  {
    name: 'secureMode',
    className: 'securemode-toggle',
    isOffered: () => app.isNative,
    describe: () => ({
      label: app.lang.get('LBL_SECURE_MODE'),
      description: app.lang.get(
        app.platform.ios ? 'LBL_SECURE_MODE_IOS_TEXT' : 'LBL_SECURE_MODE_ANDROID_TEXT',
      ),
    }),
  },
];

/** Whether a field of the screen is a switch. */
export function isSwitch({ name }: ViewField): boolean {
  return getDefinition(name)?.type === 'bool';
}

/** All switches of the screen: those of its fields, then the app's own. */
export function listSwitches(fields: ViewField[]): SettingSwitch[] {
  const ofFields = fields.filter(isSwitch).map(({ name = '', label }) => ({
    name,
    label: getFieldLabel({ ...getDefinition(name), name, label }, 'Settings'),
  }));
  const own = OWN.filter((each) => each.isOffered());
  return [...ofFields, ...own.map(({ name, className, describe }) => ({ name, className, ...describe() }))];
}

const getDefinition = (name = '') => app.metadata.getField({ module: 'Settings', name });
