/*
 * Checks through the app's settings store that dashlet choices are kept per dashboard and survive
 * unreadable text.
 */
import { beforeEach, expect, test } from 'vitest';
import { app } from '../../framework/app';
import { startApp } from '../../test-app';
import { findDashletState, storeDashletState } from './dashlet-states';

beforeEach(() => void startApp());

const getVisibility = (dashboardId?: string) => findDashletState({ dashboardId, dashletId: 'x' })?.visibility;

test('stores separate choices for the same dashlet on another dashboard', () => {
  storeDashletState({ dashboardId: 'a', dashletId: 'x', visibility: 'user' });
  storeDashletState({ dashboardId: 'b', dashletId: 'x', visibility: 'group' });
  storeDashletState({ dashboardId: 'a', dashletId: 'x', visibility: 'group' });
  storeDashletState({ dashletId: 'x', visibility: 'user' });
  // The second choice for 'a' replaces its first and leaves 'b' alone. A missing dashboard id
  // counts as a place of its own.
  expect(['a', 'b', undefined].map(getVisibility)).toEqual(['group', 'group', 'user']);
});

test("ignores choices that it can't read", () => {
  // This text isn't valid JSON, so it reads as an empty list, and the next save overwrites it.
  app.settingsStore.setSetting({ store: 'settings', name: 'dashlet_states', value: '[{' });
  expect(getVisibility('a')).toBeUndefined();
  storeDashletState({ dashboardId: 'a', dashletId: 'x', visibility: 'user' });
  expect(getVisibility('a')).toBe('user');
});
