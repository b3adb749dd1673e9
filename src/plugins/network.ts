import { app } from '../framework/app';
import { hasNativeBridge, listenToNative } from './native-bridge';
import type { ConnectionType } from './platform-calls';

declare module '../framework/app' {
  interface Services {
    network: Network;
  }
}

declare module '../framework/event-hub' {
  interface AppEvents {
    /** The device has another kind of connection now, or none. `isOnline` says whether requests can go out. */
    'network:changed': [];
  }
}

/** The device's connection to the network. */
export class Network {
  type: ConnectionType = 'unknown';

  /** Follows the connection from now on. */
  init(): void {
    if (hasNativeBridge()) this.#watchPhone();
    else this.#watchBrowser();
  }

  #watchPhone(): void {
    const follow = (type: ConnectionType) => this.#change(type);
    listenToNative('Network', 'watch', [], follow, () => follow('unknown'));
  }

  /** A browser only knows whether there is a connection. */
  #watchBrowser(): void {
    const follow = () => this.#change(navigator.onLine ? 'wifi' : 'none');
    follow();
    window.addEventListener('online', follow);
    window.addEventListener('offline', follow);
  }

  #change(type: ConnectionType): void {
    if (type === this.type) return;
    this.type = type;
    app.events.trigger('network:changed');
  }
}
