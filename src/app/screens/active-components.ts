import { pull } from 'lodash-es';

declare module '../../framework/app' {
  interface Services {
    activeComponents: ActiveComponents;
  }
}

/** A menu, an action sheet or another component that is open on top of the screen. */
export interface ActiveComponent {
  onClose(): void;
  /** It doesn't belong to the screen, so only the user closes it. */
  outlivesScreen?: boolean;
}

/** The components that are open on top of the screen. Most of them close when the screen changes. */
export class ActiveComponents {
  /** In the order in which they were opened. */
  readonly _components: ActiveComponent[] = [];

  add(component: ActiveComponent): void {
    // The compiler doesn't check extensions.
    if (typeof component.onClose !== 'function') {
      throw new Error(`Unable to register ${component}. Component \`onClose\` method is missed.`);
    }
    if (!this._components.includes(component)) this._components.push(component);
  }

  remove(component: ActiveComponent): void {
    pull(this._components, component);
  }

  close(component: ActiveComponent): void {
    if (!this._components.includes(component)) return;
    component.onClose();
    this.remove(component);
  }

  /** Called when the screen changes. */
  closeAll(): void {
    const closing = this._components.filter(({ outlivesScreen }) => !outlivesScreen);
    for (const component of closing) this.close(component);
  }

  /** Closes the component that was opened last. */
  closeRecent(): void {
    const last = this._components.at(-1);
    if (last) this.close(last);
  }

  hasActiveComponents(): boolean {
    return this._components.length > 0;
  }
}
