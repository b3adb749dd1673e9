import type { Area } from '../../ui/areas/area';
import { GeocodingView } from './geocoding-view';
import { MapView } from './map-view';
import { MapsFilteredListView } from './maps-filtered-list-view';
import 'leaflet/dist/leaflet.css';
import './map.css';

export { openMap, openRoute } from './open-map';

const maps: Area = {
  views: [
    { baseType: 'map', cmp: MapView },
    { baseType: 'geocoding', cmp: GeocodingView },
    { baseType: 'maps-filtered-list', cmp: MapsFilteredListView },
  ],
  templates: import.meta.glob('./*.hbs', { eager: true, import: 'default' }),
};
export default maps;
