/*
 * Tests the overlay manager against the real page, counting the overlay elements and reading the
 * inert state. Each test gets a new manager and a fresh app root with a main element inside, so an
 * overlay can cover either the whole app or just that part.
 */
import $ from 'jquery';
import { beforeEach, expect, test } from 'vitest';
import { app } from '../../framework/app';
import { registerTemplates } from '../template-inventory';
import { setUpApp } from '../test-app';
import { OverlayManager } from './overlay-manager';

let overlays: OverlayManager;

beforeEach(() => {
  setUpApp();
  registerTemplates(app.template);
  document.body.innerHTML = '<div id="tarvo"><main id="content"></main></div>';
  overlays = new OverlayManager();
});

/**
 * Overlays that are still fading count too, as they stay in the page until their animation ends.
 */
const countOverlays = () => document.querySelectorAll('.box__overlay').length;

test('shows one overlay per key, and one hide removes it', () => {
  overlays.show('app:sync');
  expect(overlays.show('app:sync')).toBe(false);
  overlays.hide('app:sync');
  expect(countOverlays()).toBe(0);
  // A successful show returns undefined, so the test can only rule out false.
  expect(overlays.show('app:sync')).not.toBe(false);
});

test('a key can be used again while its overlay is still fading', async () => {
  overlays.show('lead-conversion');
  overlays.hide('lead-conversion', { animate: true });
  overlays.show('lead-conversion');
  // The old overlay is fading while the new one is already there. Hiding frees the key at once,
  // and only the old element disappears later.
  expect(countOverlays()).toBe(2);
  await expect.poll(countOverlays).toBe(1);
});

test('the app is covered by an overlay on its root, not by one on a part of it', () => {
  overlays.show('list', {
    $appendTo: $('#content'),
    templateOptions: { additionalClass: 'overlay--visible' },
  });
  // Only an overlay whose direct parent is the root counts as global.
  expect(overlays.isActiveGlobal()).toBe(false);
  overlays.show('logout', { templateOptions: { message: 'LBL_MOBILE_WAIT' } });
  expect(overlays.isActiveGlobal()).toBe(true);
  overlays.hideAll();
  expect([countOverlays(), overlays.isActiveGlobal()]).toEqual([0, false]);
});

test('an inert element becomes usable again when its own overlay is removed', () => {
  const isInert = () => document.querySelector('main')?.inert;
  overlays.show('list', { $appendTo: $('#content'), isInert: true });
  overlays.show('notice', { $appendTo: $('#content') });
  // The notice was shown without isInert, so hiding it must leave the element blocked for the list
  // overlay.
  overlays.hide('notice');
  expect(isInert()).toBe(true);
  overlays.hideAll();
  expect(isInert()).toBe(false);
});
