import { expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { setCurrentLocation } from './current-location';

const createFilter = (requiresCurrentLocation: boolean) => {
  const near = () => ({ $distance: { $in_radius_from_coords: { radius: 5 } } });
  return { id: 'a', name: 'Near', requiresCurrentLocation, filter_definition: [near(), { $or: [near()] }] };
};

test('adds the position of the device to a filter, and says whether the filter has any', async () => {
  const coords = { latitude: 38.7, longitude: -9.1 };
  const handleGetCurrentLocationError = vi.fn();
  const getCurrentLocation = vi.fn(async () => ({ coords }));
  Object.assign(app, { mapsApps: { getCurrentLocation, handleGetCurrentLocationError } });
  const filter = createFilter(true);
  expect(await setCurrentLocation(filter, () => true)).toBe(true);
  expect(filter.filter_definition).toEqual([
    { $distance: { $in_radius_from_coords: { radius: 5, ...coords } } },
    { $or: [{ $distance: { $in_radius_from_coords: { radius: 5 } } }] },
  ]);
  await setCurrentLocation(createFilter(false), () => true);
  expect(getCurrentLocation).toHaveBeenCalledOnce();
  getCurrentLocation.mockRejectedValue({ code: 1 });
  // The last known position is better than none.
  expect(await setCurrentLocation(filter, () => true)).toBe(true);
  expect(await setCurrentLocation(createFilter(true), () => true)).toBe(false);
  // The user has gone on to another screen.
  await setCurrentLocation(createFilter(true), () => false);
  expect(handleGetCurrentLocationError.mock.calls).toEqual([[{ code: 1 }], [{ code: 1 }]]);
});
