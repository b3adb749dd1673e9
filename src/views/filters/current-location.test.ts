import { expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { setCurrentLocation } from './current-location';

const createFilter = (requiresCurrentLocation: boolean) => {
  const near = () => ({ $distance: { $in_radius_from_coords: { radius: 5 } } });
  return { id: 'a', name: 'Near', requiresCurrentLocation, filter_definition: [near(), { $or: [near()] }] };
};

test('adds the position of the device to a filter, and loads the list even without a position', async () => {
  const coords = { latitude: 38.7, longitude: -9.1 };
  const handleGetCurrentLocationError = vi.fn();
  const getCurrentLocation = vi.fn(async () => ({ coords }));
  Object.assign(app, { mapsApps: { getCurrentLocation, handleGetCurrentLocationError } });
  const filter = createFilter(true);
  await setCurrentLocation(filter);
  expect(filter.filter_definition).toEqual([
    { $distance: { $in_radius_from_coords: { radius: 5, ...coords } } },
    { $or: [{ $distance: { $in_radius_from_coords: { radius: 5 } } }] },
  ]);
  await setCurrentLocation(createFilter(false));
  expect(getCurrentLocation).toHaveBeenCalledOnce();
  getCurrentLocation.mockRejectedValueOnce({ code: 1 });
  await setCurrentLocation(createFilter(true));
  expect(handleGetCurrentLocationError.mock.calls).toEqual([[{ code: 1 }]]);
});
