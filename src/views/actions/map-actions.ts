import { canModuleBeGeocoded } from '../../app/utils/maps';
import { app } from '../../framework/app';
import type { AddressParts } from '../../framework/records/record-addresses';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ActionView, RecordAction } from '../../ui/record-actions/record-action';
import { getAddressFieldsGroups } from './address-groups';

const getAddresses = (view: ActionView, record: TarvoBean): Record<string, AddressParts>[] =>
  record.getAddresses(getAddressFieldsGroups(view, record));

/** If the app has no map of its own, it asks which address to open in another app. */
export const needsPlace: RecordAction['stateHandlers'] = {
  isVisible: (view, record) =>
    app.supportedFeatures.maps
      ? canModuleBeGeocoded(record.module) || getAddresses(view, record).length
      : Object.keys(getAddressFieldsGroups(view, record)).length,
  isEnabled: (view, record) => app.supportedFeatures.maps || getAddresses(view, record).length,
  isMultipleChoice: (view, record) => !app.supportedFeatures.maps && getAddresses(view, record).length > 1,
};

export function showRecordOnMap(view: ActionView, model: TarvoBean): void {
  if (app.supportedFeatures.maps) app.tarvo.maps.openMap({ model }, 'map');
  else app.deviceServices.openAddress({ addresses: getAddresses(view, model) });
}

export function placeRecord(_view: ActionView, model: TarvoBean): void {
  app.tarvo.maps.openMap({ model }, 'geocoding');
}

/** Shows the route from the list's central record, in this app or in the navigation app that the user prefers. */
export function showWayToRecord({ parentModel }: ActionView, model: TarvoBean): void {
  if (!parentModel) return;
  const collection = app.data.createBeanCollection(parentModel.module, [parentModel, model]);
  const isDrawnHere = app.mapsApps.isOwnMapChosen && app.config.korvelMaps.routerUrl;
  if (isDrawnHere) app.tarvo.maps.openMap({ collection }, 'route');
  else app.tarvo.maps.openRoute([{ model: parentModel }, { model }]);
}
