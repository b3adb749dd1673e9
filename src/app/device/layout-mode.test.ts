/*
 * Checks how screen facts become body classes and the tablet flag. Each row overrides parts of an
 * upright phone, and the classes that are set are joined into one string for comparison.
 */
import { expect, test } from 'vitest';
import { getLayoutMode, type ScreenFacts } from './layout-mode';

const phone: ScreenFacts = {
  ios: false,
  android: true,
  desktop: false,
  deviceMode: { type: 'auto', landscape: false, portrait: false },
  width: 390,
  height: 844,
  pixelRatio: 3,
};
/**
 * Replaces the whole `deviceMode`, so the other two flags are copied from the phone.
 */
const asSet = (type: 'phone' | 'tablet') => ({ deviceMode: { ...phone.deviceMode, type } });

test.each<[Partial<ScreenFacts>, string]>([
  [{ width: 575 }, 'mobile'],
  [{ width: 576 }, 'tablet narrow-tablet-mode'],
  [{ width: 600, height: 960 }, 'tablet narrow-tablet-mode'],
  [{ width: 602, height: 960 }, 'tablet'],
  [{ width: 1125, height: 2436, pixelRatio: 1, ios: true }, 'mobile'],
  [{ width: 1125, height: 2436, pixelRatio: 1 }, 'tablet'],
  [{ width: 768, height: 1024, ...asSet('phone') }, 'mobile'],
  [asSet('tablet'), 'tablet narrow-tablet-mode'],
  [{ desktop: true }, 'mobile desktop'],
])('shows a screen with %o as %s', (facts, classes) => {
  const { bodyClasses, isTablet } = getLayoutMode({ ...phone, ...facts });
  // Names keep the order in which `bodyClasses` declares them, so expected strings must too:
  // 'mobile desktop', not 'desktop mobile'.
  const names = Object.entries(bodyClasses).filter(([, isSet]) => isSet);
  expect(names.map(([name]) => name).join(' ')).toBe(classes);
  expect(isTablet).toBe(classes.includes('tablet'));
});
