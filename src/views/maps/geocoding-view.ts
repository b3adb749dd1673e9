import { type DebouncedFunc, debounce } from 'lodash-es';
import { takeFailureText } from '../../app/errors/take-failure-text';
import { logError } from '../../app/logger';
import { checkConnection } from '../../app/utils/connection';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { getRecordName } from '../../framework/records/record-names';
import { saveOnce } from '../../framework/records/save-once';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { isComposing } from '../../framework/utils/browser';
import { LatestLoad } from '../../framework/utils/latest-load';
import type { Coordinates } from '../../plugins/address-request';
import { coverWhile } from '../../ui/areas/load-patiently';
import { StaticView } from '../../ui/static-view';
import type { TarvoViewOptions } from '../../ui/tarvo-view';
import { saveQuietly } from '../actions/save-quietly';
import { getAddressAsString, getRecordTitle, locateAddress, locatePin } from './locate-pin';
import type { MapCanvas, Place } from './map-provider';
import { openOutside } from './map-view';
import type { MapData } from './open-map';
import type { Pin } from './pins';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    geocoding: typeof GeocodingView;
  }
}

interface GeocodingOptions extends TarvoViewOptions {
  data: MapData;
}

/** Lets the user set the position of a record, with a tap on the map or an address. */
export class GeocodingView extends StaticView {
  declare options: GeocodingOptions;
  override _stringType = 'geocoding';
  override template = 'geocoding';
  override className = 'geocoding';
  #map?: MapCanvas;
  #suggestions: Place[] = [];
  readonly #search = new LatestLoad();
  /** Resolves with whether the latest search has found a place. */
  #isFound?: Promise<boolean>;
  /** The user has typed another address since the pin was placed. */
  #isTyped = false;
  #suggest?: DebouncedFunc<(text: string) => Promise<void>>;
  /** Stores the position. It is kept between attempts to save. */
  #geocode!: TarvoBean;

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'input .map__search-query': this.#onTyping,
      'keydown .map__search-query': this.#onKey,
      'click .map__search-result > button': this.#chooseSuggestion,
      'click .map_search-address': this.onAddressClick,
      'click .leaflet-control-attribution a': openOutside,
      ...own,
    });
  }

  override initialize(options: GeocodingOptions): void {
    super.initialize(options);
    this.#geocode = this.#pin?.geocode ?? app.data.createBean('Geocode');
    this.#suggest = debounce((text) => this.#showSuggestions(text), app.config.ui.searchDelay);
  }

  get #pin(): Pin | undefined {
    return this.options.data.pins[0];
  }

  get isSearchAvailable(): boolean {
    return this.options.data.provider.canFindPlaces;
  }

  get recordAddresses(): { label: string; value: string }[] {
    const entries = (this.#pin?.addresses ?? []).flatMap((address) => Object.entries(address));
    return entries.map(([label, parts]) => ({ label, value: getAddressAsString(parts) }));
  }

  override onAfterShow(): void {
    super.onAfterShow();
    const area = this.$('.map__area').get(0);
    if (this.#map || !area) return;
    const { provider } = this.options.data;
    this.#map = provider.createMap(area, (position) => {
      this.#isTyped = false;
      this.#place(position, false);
    });
    if (this.#pin) this.#placeWhenFound(locatePin(this.#pin, provider));
  }

  // The pin

  #place(position: Coordinates, isCentered = true): void {
    // A search that is still running must not move the pin away again.
    this.#search.drop();
    if (!this.#map || !this.#pin) return;
    this.#map.removeAllPins();
    this.#map.addPinOnMap(position, { title: getRecordTitle(this.#pin.record), isDraggable: true });
    if (isCentered) this.#map.center(position);
  }

  #placeWhenFound(search: Promise<Coordinates | undefined>): void {
    this.#isFound = this.#search
      .run(() => search)
      .then((position) => {
        if (position) this.#place(position);
        return Boolean(position);
      })
      .catch((error) => {
        logError(error);
        return false;
      });
  }

  onAddressClick({ currentTarget }: JQuery.TriggeredEvent): void {
    const address = this.recordAddresses[Number(currentTarget.dataset.index)];
    if (address) this.submitSearch(address.value);
  }

  // The search

  /** The current suggestions belong to another text. */
  #onTyping({ target }: JQuery.TriggeredEvent): void {
    this.#isTyped = true;
    this.#fillSuggestions([]);
    this.#suggest?.(target.value.trim());
  }

  #onKey(event: JQuery.KeyDownEvent): void {
    if (event.key !== 'Enter' || isComposing(event.originalEvent)) return;
    event.preventDefault();
    event.target.blur();
    if (this.#canAsk()) this.submitSearch(event.target.value.trim());
  }

  #canAsk(): boolean {
    return checkConnection('maps-offline');
  }

  submitSearch(text: string): void {
    this.#isTyped = false;
    this.#suggest?.cancel();
    this.#fillSuggestions([]);
    if (text) this.#placeWhenFound(locateAddress(text, this.options.data.provider));
  }

  /** Ignores the response if the user has typed something else in the meantime, or has searched for the text. */
  async #showSuggestions(text: string): Promise<void> {
    if (this.disposed || !this.#canAsk()) return;
    const places = await this.options.data.provider.findPlaces(text).catch(() => []);
    const $input = this.$('.map__search-query');
    if ($input.is(':focus') && $input.val()?.toString().trim() === text) this.#fillSuggestions(places);
  }

  #fillSuggestions(places: Place[]): void {
    this.#suggestions = places;
    const buttons = places.map(({ address }) => {
      const button = document.createElement('button');
      button.type = 'button';
      button.textContent = address;
      return button;
    });
    this.$('.map__search-result')
      .get(0)
      ?.replaceChildren(...buttons);
  }

  #chooseSuggestion({ currentTarget }: JQuery.TriggeredEvent): void {
    const place = this.#suggestions[this.$(currentTarget).index()];
    this.#isTyped = false;
    this.#fillSuggestions([]);
    if (place) this.#place(place);
  }

  // Saving

  onHeaderSaveClick(): boolean {
    this.#confirmAndSave().catch((error) => {
      logError(error);
      // The login screen has said that the session has ended.
      if (!app.api.isAuthenticated()) return;
      // The failed request may include a reason.
      const messages = `${app.lang.get('LBL_MOBILE_GEOCODE_SAVE_ERROR')} ${takeFailureText()}`.trim();
      app.alert.show('geocode-save', { level: 'error', messages, autoClose: true });
    });
    return true;
  }

  async #confirmAndSave(): Promise<void> {
    const question = app.lang.get('LBL_MAP_ALREADY_GEOCODED');
    if (this.#pin?.geocode && !(await app.dialogs.showConfirm(question))) return;
    await this.save();
  }

  /** Saves the position of the pin. Does nothing without a pin. */
  async save(): Promise<void> {
    // The user means the place that they have just searched for. If there is none, they have been told.
    if (this.#search.isRunning && !(await coverWhile(Promise.resolve(this.#isFound)))) return;
    const position = this.#map?.pinPosition;
    const typed = String(this.$('.map__search-query').val() ?? '').trim();
    if (typed && (this.#isTyped || !position)) {
      // The user has typed an address, and has yet to see where it is.
      this.submitSearch(typed);
      return;
    }
    const isSaved = !position || !this.#pin || (await this.#savePosition(this.#pin.record, position));
    if (this.disposed) return;
    // Somebody else has given the record another place since the user agreed to change the former one.
    if (!isSaved) await this.#confirmAndSave();
    else app.controller.goUp();
  }

  /** Without a geocoder the position has no address. Returns false if somebody else has changed the place meanwhile. */
  async #savePosition(record: TarvoBean, { latitude, longitude }: Coordinates): Promise<boolean> {
    const { provider } = this.options.data;
    const place = provider.canFindPlaces
      ? await provider.getAddressFromLocation({ latitude, longitude })
      : undefined;
    const values = {
      parent_id: record.id,
      parent_type: record.module,
      parent_name: getRecordName(record),
      parent_user_name: record.get('assigned_user_name'),
      latitude,
      longitude,
      address: place?.address ?? '',
      country: place?.country ?? '',
      postalcode: place?.postalcode ?? '',
      status: 'COMPLETED',
      geocoded: true,
    };
    const geocode = this.#geocode;
    geocode.syncLabels = { finished: { update: app.lang.get('LBL_MAP_GEOCODE_SUCCESS') } };
    if (geocode.id) return Boolean(await saveQuietly(geocode, values));
    await saveOnce(geocode.set(values), { fields: Object.keys(values) });
    return true;
  }

  /** The map uses every gesture, so only the header's buttons leave the screen. */
  override handleBackButtonAction(): boolean {
    return true;
  }

  protected override _dispose(): void {
    this.#suggest?.cancel();
    this.#map?.dispose();
    this.#map = undefined;
    super._dispose();
  }
}
