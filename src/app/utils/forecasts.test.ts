/*
 * Checks which module forecasts use, when their stages count as set up and what the message says
 * if they aren't. The functions read the global `app` when called, so each case runs `setUp`
 * first. Its `getModule` returns the same config for whatever it is asked.
 */
import { expect, test } from 'vitest';
import { app } from '../../framework/app';
import { getForecastModule, getForecastNotSetUpMessage, isForecastConfigValid } from './forecasts';

function setUp(config: object, isVisible = true) {
  Object.assign(app, {
    config: { siteUrl: 'https://crm.example/?site=1' },
    lang: { get: (key: string) => key, getAppListStrings: () => ({ Won: 'Won', Lost: 'Lost' }) },
    metadata: {
      getModule: () => config,
      get: () => ({ modules_info: { RevenueLineItems: { visible: isVisible } } }),
    },
  });
}

test.each([
  [{ forecast_by: 'Opportunities' }, true, 'Opportunities'],
  [{}, true, 'RevenueLineItems'],
  [{}, false, 'Opportunities'],
])('with %j and line items shown: %s, forecasts add up %s', (config, isVisible, module) => {
  setUp(config, isVisible);
  expect(getForecastModule()).toBe(module);
});

// An empty or missing list fails before its stages are looked up. `Gone` fails because it isn't a
// key of the stage list.
test.each([
  [['Won'], ['Lost'], true],
  [['Won'], [], false],
  [['Won'], ['Gone'], false],
  [undefined, ['Lost'], false],
])('won stages %j and lost stages %j are a valid setup: %s', (sales_stage_won, sales_stage_lost, isValid) => {
  setUp({ sales_stage_won, sales_stage_lost });
  expect(isForecastConfigValid()).toBe(isValid);
});

test('tells an administrator where to set up forecasts', () => {
  setUp({});
  // The message escapes the address for the attribute, so `&` appears as `&amp;`.
  const target = 'https://crm.example/?site=1&amp;mobile=0#Forecasts/config';
  expect(getForecastNotSetUpMessage(true)).toContain(`<a class="lnk-non-forecast" href="${target}">`);
  expect(getForecastNotSetUpMessage(false)).toBe('LBL_DASHLET_FORECAST_NOT_SETUP');
});
