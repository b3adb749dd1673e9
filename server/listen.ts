import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { SampleServer } from './index.ts';

export interface ListeningServer {
  /** The address of the server, without a slash at the end. */
  url: string;
  /** Stops listening, and cuts the connections that are still open. */
  close(): Promise<void>;
}

/** Starts a sample server on a port of this machine; by default on a free one. */
export async function listen(server: SampleServer, port = 0): Promise<ListeningServer> {
  const http = createServer((request, response) => server.handle(request, response));
  await new Promise<void>((resolve, reject) => {
    http.once('error', reject);
    http.listen(port, '127.0.0.1', resolve);
  });
  // A server that listens on a port, not on a pipe, has an address object.
  const address = http.address() as AddressInfo;
  return {
    url: `http://127.0.0.1:${address.port}`,
    close: () =>
      new Promise((resolve) => {
        http.close(() => resolve());
        http.closeAllConnections();
      }),
  };
}
