/** Records on maps, and the way to them. */
export const maps = {
  LBL_MAPS_PROVIDER: 'Korvel Maps',
  LBL_MOBILE_MAPS_APP: 'Maps App',
  LBL_MOBILE_CHOOSE_LOCATION: 'Choose a place',
  LBL_MOBILE_CHOOSE_ADDRESS: 'Choose address',
  LBL_MOBILE_CHOOSE_NAVIGATOR: 'Select a mapping app',
  LBL_MAP_GEOCODING_RECORD: 'Place on the map',
  LBL_MAP_ROUTE_FROM_A_CURRENT_RECORD: 'Directions',
  LBL_MAP_SEARCH: 'Search for an address',
  LBL_MOBILE_GEOCODE_MANUAL_CONFIRM:
    'Record does not contain any address data. Do you want to locate this record on the map manually?',
  LBL_MAP_ALREADY_GEOCODED: 'This record has a place on the map already. Do you want to change it?',
  LBL_MAP_GEOCODE_SUCCESS: 'The place was saved.',
  LBL_MOBILE_GEOCODE_SAVE_ERROR: 'Record was not geocoded.',
  LBL_MOBILE_ADDRESS_NOT_GEOCODED: 'Can not create geocode from address: \n{{{address}}}',
  LBL_MAP_ERROR_LOAD: 'Cannot load Map',
  LBL_MAPS_MISSING_GEOCODING_RECORD: 'There is no address data to show on the map.',
  LBL_MAPS_NO_ADDRESS_SEARCH:
    'Only records with a stored place are shown, because no address search is set up. Please contact your administrator.',
  LBL_ERR_MISSING_ON_MAP: 'Some records are missing address data and are not shown',
  LBL_MAPS_CURRENT_LOC_ERROR: 'Could not determine current location.',
  ERR_GEOLOCATION_PERMISSION_DENIED:
    "Please give {{{brandName}}} access to your location via your device's settings.",
  ERR_GEOLOCATION_INVALID_COORDINATES_MSG: 'Location coordinates are invalid',

  LBL_MAPS_ROUTE_NOT_FOUND: 'No route was found for the waypoints provided',
  LBL_ROUTE_DEPART: 'Start',
  LBL_ROUTE_STRAIGHT: 'Straight on',
  LBL_ROUTE_LEFT: 'Left',
  LBL_ROUTE_RIGHT: 'Right',
  LBL_ROUTE_BACK: 'Turn back',
  LBL_ROUTE_ROUNDABOUT: 'Through the roundabout',
  LBL_ROUTE_ARRIVE: 'You are there',
};
