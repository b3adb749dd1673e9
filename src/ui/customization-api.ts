import { isFunction } from 'lodash-es';
import { isDashletClass } from '../app/dashboards/dashboards-manager';
import type { AddRoutesOptions, RouteDefinition } from '../app/navigation/step-registry';
import { type AppConfig, app } from '../framework/app';
import { callSafely } from '../framework/call-safely';
import type { ComponentClass } from '../framework/components/component-classes';
import { generateUUID } from '../framework/utils/uuid';
import type { Registration } from './component-registry';
import type { RecordAction } from './record-actions/record-action';

declare module '../framework/app' {
  interface Services {
    customizationApi: CustomizationApi;
  }
}

declare module '../app/start-up/tarvo' {
  interface Tarvo {
    /** Changes the configuration before any code reads it. */
    overrideConfig?: (config: AppConfig) => void;
  }
}

/** An entry of the main menu. It opens a route or runs a handler. */
export interface MainMenuItem {
  label: string;
  route: string;
  rank?: number;
  handler?: () => void;
  /** Only a function can hide the item. */
  isVisible?: boolean | (() => boolean);
  hasHandler?: boolean;
}

export interface CustomClassOptions extends Omit<Registration, 'cmp'> {
  /** The field or dashlet type from the server's metadata that this class implements. */
  metadataType?: string;
}

/** The API with which extensions, and the app's own modules, register their additions. */
export class CustomizationApi {
  readonly #recordActions: RecordAction[] = [];
  readonly #fieldTypes: string[] = [];
  readonly #mainMenuItems: MainMenuItem[] = [];

  /** Registers a view, a dashlet or a field type. */
  register(cmp: ComponentClass, { metadataType, ...registration }: CustomClassOptions = {}): void {
    if (metadataType && isDashletClass(cmp)) {
      app.tarvo.dashboards.registerDashlet(metadataType, cmp);
      if (registration.module)
        app.componentRegistry.registerComponent({ cmp, baseType: metadataType, ...registration });
    } else if (metadataType && cmp.prototype instanceof app.view.TarvoField) {
      app.componentRegistry.registerComponent({ cmp, baseType: metadataType, module: registration.module });
      this.#fieldTypes.push(metadataType);
    } else {
      app.componentRegistry.registerComponent({ cmp, ...registration });
    }
  }

  registerRecordAction(action: RecordAction): void {
    this.#recordActions.push(Object.assign(action, { custom: true }));
  }

  getCustomActions(): RecordAction[] {
    return this.#recordActions;
  }

  /** Returns the types of the added fields. They stay editable on edit screens. */
  getCustomFields(): string[] {
    return this.#fieldTypes;
  }

  /** Adds an item to the main menu. An item without a route is identified by its handler. */
  registerMainMenuItem(item: Omit<MainMenuItem, 'route'> & { route?: string }): void {
    const { route } = item;
    this.#mainMenuItems.push(
      route ? { ...item, route } : { ...item, route: generateUUID(), hasHandler: true },
    );
  }

  /** Returns the added menu items that are currently visible. */
  getCustomMainMenuItems(): MainMenuItem[] {
    return this.#mainMenuItems.filter(
      ({ label, isVisible }) =>
        !isFunction(isVisible) || callSafely(`isVisible of the menu item "${label}"`, isVisible),
    );
  }

  /** Adds screens: immediately if the navigation is running, otherwise right after the app's own. */
  registerRoutes(routes: RouteDefinition | RouteDefinition[], options?: AddRoutesOptions): void {
    if (app.navigation.manager.started) app.stepRegistry.addRoutes(routes, options);
    else app.events.once('app:init', () => app.stepRegistry.addRoutes(routes, options));
  }

  /** Adds a provider that turns records into the data of list items. */
  registerListItemDataProvider(definition: Parameters<typeof app.listItemDataProviders.add>[0]): void {
    app.listItemDataProviders.add(definition);
  }

  /** Sets the only function that may change the configuration when the device is ready. */
  setConfigOverrideFn(override: (config: AppConfig) => void): void {
    if (app.tarvo.overrideConfig) throw new Error('overrideConfig function is already set.');
    app.tarvo.overrideConfig = override;
  }
}
