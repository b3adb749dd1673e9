import { isDashletClass } from '../app/dashboards/dashboards-manager';
import type { AddRoutesOptions, RouteDefinition } from '../app/navigation/step-registry';
import { type AppConfig, app } from '../framework/app';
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
    /** Changes the configuration before anything reads it. */
    overrideConfig?: (config: AppConfig) => void;
  }
}

/** An entry of the main menu: leads to a route, or does something itself. */
export interface MainMenuItem {
  label: string;
  route: string;
  rank?: number;
  handler?: () => void;
  isVisible?: () => boolean;
  hasHandler?: boolean;
}

export interface CustomClassOptions extends Omit<Registration, 'cmp'> {
  /** The field or dashlet type of the server's metadata that the class serves. */
  metadataType?: string;
}

/** Where extensions, and modules of the app itself, add what others then find. */
export class CustomizationApi {
  readonly #recordActions: RecordAction[] = [];
  readonly #fieldTypes: string[] = [];
  readonly #mainMenuItems: MainMenuItem[] = [];

  /** Adds a view, a dashlet or a field type. */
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

  /** The types of the added fields, which stay editable on edit screens. */
  getCustomFields(): string[] {
    return this.#fieldTypes;
  }

  /** Adds an item to the main menu; one without a route is known by its handler. */
  registerMainMenuItem(item: Omit<MainMenuItem, 'route'> & { route?: string }): void {
    const { route } = item;
    this.#mainMenuItems.push(
      route ? { ...item, route } : { ...item, route: generateUUID(), hasHandler: true },
    );
  }

  /** The added menu items that are to be seen now. */
  getCustomMainMenuItems(): MainMenuItem[] {
    return this.#mainMenuItems.filter(({ isVisible }) => !isVisible || isVisible());
  }

  /** Adds screens: at once when the navigation runs, else as soon as the app's own are there. */
  registerRoutes(routes: RouteDefinition | RouteDefinition[], options?: AddRoutesOptions): void {
    if (app.navigation.manager.started) app.stepRegistry.addRoutes(routes, options);
    else app.events.once('app:init', () => app.stepRegistry.addRoutes(routes, options));
  }

  /** Adds a way to turn records into what the items of a list show. */
  registerListItemDataProvider(definition: Parameters<typeof app.listItemDataProviders.add>[0]): void {
    app.listItemDataProviders.add(definition);
  }

  /** Sets the one function that may change the configuration when the device is ready. */
  setConfigOverrideFn(override: (config: AppConfig) => void): void {
    if (app.tarvo.overrideConfig) throw new Error('overrideConfig function is already set.');
    app.tarvo.overrideConfig = override;
  }
}
