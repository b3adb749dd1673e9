import { hasNativeBridge, listenToNative } from './native-bridge';
import type { ConnectionType } from './platform-calls';

declare module '../framework/app' {
  interface Services {
    network: Network;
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
    const follow = (type: ConnectionType) => {
      this.type = type;
    };
    listenToNative('Network', 'watch', [], follow, () => follow('unknown'));
  }

  /** A browser only knows whether there is a connection. */
  #watchBrowser(): void {
    const follow = () => {
      this.type = navigator.onLine ? 'wifi' : 'none';
    };
    follow();
    window.addEventListener('online', follow);
    window.addEventListener('offline', follow);
  }
}
