import { vi } from 'vitest';
import { Application, app } from '../src/framework/app.ts';
import { setDateLocale } from '../src/framework/format/date-locales.ts';

// Runs before every test file, because test files in Node.js share their modules, and with them the application object.
vi.unstubAllGlobals();
vi.unstubAllEnvs();
vi.restoreAllMocks();
vi.useRealTimers();
for (const name of Object.keys(app)) Reflect.deleteProperty(app, name);
Object.assign(app, new Application());
await setDateLocale('en_us');
