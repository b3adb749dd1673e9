/*
 * Feeds made-up user agents and touch point counts to detectPlatform and compares the complete
 * result. Each row lists only what departs from a default in which every flag is false and the
 * version is empty, so a flag that is set by mistake fails the row too.
 */
import { expect, test } from 'vitest';
import { detectPlatform, type Platform } from './platform';

const WEBKIT = 'AppleWebKit/537.36 (KHTML, like Gecko)';
/**
 * Shared by the iPad row and the Mac row, whose user agents are identical. Only the touch points
 * tell them apart: 5 makes it a tablet with iOS, 0 a desktop.
 */
const MAC = 'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/605.1.15 (KHTML, like Gecko)';

test.each<[string, string, number, boolean, Partial<Platform>]>([
  [
    'the app on an iPhone',
    `iPhone; CPU iPhone OS 17_2_1 like Mac OS X) ${WEBKIT} Mobile`,
    5,
    true,
    { ios: true, phone: true, version: '17.2.1' },
  ],
  [
    'an iPad that calls itself a Mac',
    `${MAC} Version/17.4 Safari/605.1.15`,
    5,
    false,
    { ios: true, tablet: true, version: '17.4' },
  ],
  ['Safari on a Mac', `${MAC} Version/17.4 Safari/605.1.15`, 0, false, { desktop: true }],
  [
    'Chrome on an Android phone',
    `Linux; Android 14; Pixel 8) ${WEBKIT} Chrome/120 Mobile Safari`,
    5,
    false,
    { android: true, phone: true, version: '14', chromeMobile: true, chromeWeb: true },
  ],
  [
    'the app on an Android tablet',
    `Linux; Android 13; SM-X200) ${WEBKIT} Chrome/120 Safari`,
    5,
    true,
    { android: true, tablet: true, version: '13' },
  ],
  [
    'Chrome on a computer',
    `X11; Linux x86_64) ${WEBKIT} Chrome/120 Safari`,
    0,
    false,
    { desktop: true, chromeWeb: true },
  ],
])('%s', (_device, userAgent, maxTouchPoints, isNative, expected) => {
  const nothing = { ios: false, android: false, version: '', phone: false, tablet: false, desktop: false };
  expect(detectPlatform(isNative, { userAgent, maxTouchPoints })).toEqual({
    ...nothing,
    chromeMobile: false,
    chromeWeb: false,
    ...expected,
  });
});
