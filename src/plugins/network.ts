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
     * The type of the connection has changed, the connection was lost, the server answers again, or the user works
     * offline by choice. `isOnline` says whether requests can be sent.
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
    else this.#watchPage('wifi');
  }

  #watchPhone(): void {
    const follow = (type: ConnectionType) => this.#change(type);
    // If the phone can't report, the app must not stay offline. Mobile data is the type that may cost the user money.
    listenToNative('Network', 'watch', [], follow, () => this.#watchPage('cellular'));
  }

  /** A page only knows whether there is a connection, not its type. */
  #watchPage(type: ConnectionType): void {
    const follow = () => this.#change(navigator.onLine ? type : 'none');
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
