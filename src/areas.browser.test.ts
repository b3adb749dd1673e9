import { beforeEach, expect, test } from 'vitest';
import { areas } from './areas';
import { app } from './framework/app';
import { startScreens } from './test-screens';
import type { AreaName, AreaRow } from './ui/areas/area';

beforeEach(() => startScreens());

test.each(Object.entries<AreaRow>(areas))(
  'the area "%s" brings the views that the table names',
  async (name, row) => {
    await app.areas.load(name as AreaName);
    for (const view of row.views ?? []) {
      expect(app.componentRegistry.findViewClass(view), JSON.stringify(view)).toBeDefined();
    }
  },
);
