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
    /**
     * The type of the connection has changed, or the connection was lost. `isOnline` says whether requests can be sent.
     */
    'network:changed': [];
  }
}

/** The device's network connection. */
export class Network {
  type: ConnectionType = 'unknown';

  /** Starts to watch the connection. */
  init(): void {
    if (hasNativeBridge()) this.#watchPhone();
    else this.#watchBrowser();
  }

  #watchPhone(): void {
    const follow = (type: ConnectionType) => this.#change(type);
    listenToNative('Network', 'watch', [], follow, () => follow('unknown'));
  }

  /** A browser only reports whether there is a connection, not its type. */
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
