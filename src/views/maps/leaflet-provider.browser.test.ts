import { afterEach, expect, test, vi } from 'vitest';
import { startScreens } from '../../test-screens';
import { LeafletProvider } from './leaflet-provider';

afterEach(() => {
  vi.unstubAllGlobals();
});

test.each([
  ['the connection is lost', async () => Promise.reject(new TypeError('Failed to fetch'))],
  ['a proxy answers', async () => new Response('<html>Bad gateway</html>', { status: 502 })],
  ['a Wi-Fi asks for a sign-in', async () => new Response('<html>Welcome</html>')],
])("says in the app's words that a service for maps can't be reached if %s", async (_what, fetch) => {
  startScreens();
  vi.stubGlobal('fetch', fetch);
  const places = [1, 2].map((latitude) => ({ latitude, longitude: 0 }));
  await expect(new LeafletProvider().findRoute(places)).rejects.toThrow("Can't reach the server.");
});
