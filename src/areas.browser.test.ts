import { beforeEach, expect, test } from 'vitest';
import { areas } from './areas';
import { registerViews } from './component-registrations';
import { app } from './framework/app';
import type { AreaName, AreaRow } from './ui/areas/area';
import { AreaLoader } from './ui/areas/area-loader';
import { setUpApp } from './ui/test-app';

beforeEach(() => setUpApp());

test.each(Object.entries<AreaRow>(areas))(
  'the area "%s" brings the views that the table names',
  async (name, row) => {
    app.areas = new AreaLoader(areas);
    registerViews(app.componentRegistry);
    await app.areas.load(name as AreaName);
    for (const view of row.views ?? []) {
      expect(app.componentRegistry.findViewClass(view), JSON.stringify(view)).toBeDefined();
    }
  },
);
