/*
 * Provides the default settings that slice models start from, the conversions for their setters,
 * and a text color that suits the fill of a series. The defaults refer to each other through the
 * settings object, so replacing one reader or rule also affects those that build on it.
 */
import { color as toColor } from 'd3-color';
import type { Direction, Margin } from '../base/chart-data';
import { createId } from '../base/ids';
import {
  type ColorInput,
  defaultColor,
  getColor,
  getTextContrast,
  type SeriesRule,
} from '../utility/colours';
import { buildLocality, type Locality, type LocalityChanges } from '../utility/locality';
import { isNumeric } from '../utility/numbers';
import type { SliceSeries } from './slice-data';
import { getOwner, type SliceReader } from './slice-events';

/** The settings that all slice models share. */
export interface SliceSettings {
  id: string | number;
  width: number;
  height: number;
  margin: Margin;
  getKey: SliceReader;
  getValue: SliceReader;
  getCount: SliceReader;
  fmtKey: SliceReader;
  fmtValue: SliceReader;
  fmtCount: SliceReader;
  color: SeriesRule;
  fill: SeriesRule;
  classes: SeriesRule;
  textureFill: boolean;
  direction: Direction;
  duration: number;
  delay: number;
  locality: Locality;
}

export interface SliceInputs {
  color: ColorInput;
  fill: ColorInput;
  margin: Partial<Margin>;
  locality: LocalityChanges;
}

export function createSliceSettings(): SliceSettings {
  const settings: SliceSettings = {
    id: createId(),
    width: 500,
    height: 500,
    margin: { top: 0, right: 0, bottom: 0, left: 0 },
    // Reads from the series if the slice has one, otherwise from the slice itself.
    getKey: (slice) => getOwner(slice).key,
    getValue: (slice) => getOwner(slice).value,
    getCount: (slice) => getOwner(slice).count,
    // Calls whatever getKey is set at that moment, so a custom getKey also changes the shown text.
    // The next two work the same way.
    fmtKey: (slice) => settings.getKey(slice),
    fmtValue: (slice) => settings.getValue(slice),
    fmtCount(slice) {
      const count = settings.getCount(slice);
      // The space is part of the text, so that it can directly follow a key: a count of 2 gives "
      // (2)". Without a numeric count, nothing is added.
      return isNumeric(count) ? ` (${count})` : '';
    },
    color: defaultColor(),
    fill: (series, index) => settings.color(series, index),
    classes: (_series, index) => `fv-series fv-series-${index}`,
    textureFill: false,
    direction: 'ltr',
    duration: 0,
    delay: 0,
    locality: buildLocality(),
  };
  return settings;
}

/** Converts the inputs of settings that accept other types than they return. */
export const readSliceInputs = (settings: SliceSettings) => ({
  color: getColor,
  fill: getColor,
  margin: (given: Partial<Margin>) => ({ ...settings.margin, ...given }),
  locality: (given: LocalityChanges) => buildLocality(given),
});

/** Returns a readable text color for a series. Its fill can be a gradient or come from the stylesheet. */
export function getContrast(
  series: SliceSeries,
  group: Element | null,
  { fill, color }: SliceSettings,
): string {
  // Takes the first of the two that d3 can parse as a color. A gradient such as url(#name) can't
  // be parsed, so the plain color behind it is used. If neither works, the computed fill of the
  // group decides, which includes the stylesheet.
  const given = [fill, color].map((rule) => rule(series, series.seriesIndex)).find((each) => toColor(each));
  return getTextContrast(given ?? (group ? getComputedStyle(group).fill : ''));
}
