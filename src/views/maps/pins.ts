import { groupBy } from 'lodash-es';
import type { MapSource } from '../../app/device/maps-manager';
import { buildFilterDef } from '../../app/utils/model-search';
import { app } from '../../framework/app';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { AddressParts, FieldGroups } from '../../framework/records/record-addresses';
import { getRecordName } from '../../framework/records/record-names';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import type { Coordinates } from '../../plugins/address-request';
import { fetchFromServer, readRecords } from '../many-records/read-records';

/** A record to show on the map, with the known data about its position. */
export interface Pin {
  record: TarvoBean;
  /** The position that is stored for the record. */
  geocode?: TarvoBean;
  /** Addresses by label. */
  addresses: Record<string, AddressParts>[];
}

/** Finds the positions of records. In some modules a record uses the positions of the records that it belongs to. */
export async function buildPins(source: MapSource): Promise<Pin[]> {
  const records = 'collection' in source ? source.collection.models : [source.model];
  // The user asked for a specific address, so ignore the record's stored position.
  if ('model' in source && source.addressFieldGroup) return records.map((record) => toPin(record));
  const located = await readByModule(records, findLocatedRecords);
  const geocodes = await readGeocodes(located);
  const missing = located.filter((record) => !geocodes.has(record.id) && lacksAddress(record));
  const complete = new Map((await readByModule(missing, readAddresses)).map((record) => [record.id, record]));
  const pins = located.map((record) => ({
    ...toPin(complete.get(record.id) ?? record),
    record,
    geocode: geocodes.get(record.id),
  }));
  // Records without a place stay in the list, so that the map can say that some are missing.
  const shown = new Set(located.flatMap((record) => [record.id, record.get('parent_id')]));
  const lost = pins.length ? records.filter(({ id }) => !shown.has(id)) : [];
  return [...pins, ...lost.map((record) => ({ record, addresses: [] }))];
}

function toPin(record: TarvoBean): Pin {
  return { record, addresses: record.getAddresses(getAddressFieldGroupsFromModuleFields(record.module)) };
}

/** The address fields of a module, grouped by prefix, such as "billing_address". */
export function getAddressFieldGroupsFromModuleFields(module: string): FieldGroups {
  const fields: Record<string, FieldDefinition> = app.metadata.getField({ module });
  const groups = Object.keys(fields).flatMap((name) => name.match(/^(.+)_city/)?.[1] ?? []);
  const getMembers = (group: string) =>
    Object.values(fields).filter(({ name, type }) => name.startsWith(`${group}_`) && type !== 'address');
  return Object.fromEntries(groups.map((group) => [group, getMembers(group)]));
}

/** The records nearby can belong to several modules, each with its own fields. */
async function readByModule(
  records: TarvoBean[],
  read: (ofModule: BeanCollection) => Promise<TarvoBean[]>,
): Promise<TarvoBean[]> {
  const groups = Object.entries(groupBy(records, 'module'));
  const found = groups.map(([module, own]) => read(app.data.createBeanCollection(module, own)));
  return (await Promise.all(found)).flat();
}

async function findLocatedRecords(records: BeanCollection): Promise<TarvoBean[]> {
  const { module } = records;
  const { modulesData } = membersOf(app.metadata.getConfig().maps);
  const { mappingType, mappingRecord } = membersOf(membersOf(modulesData)[module]);
  if (mappingType !== 'relateRecord') return records.models;
  const links = Object.keys(membersOf(mappingRecord));
  const complete = await readRecords(records, [...links, 'name']);
  return complete.flatMap((record) =>
    links.flatMap((link) => {
      const related = membersOf(record.get(link)).records;
      const place = { parent_id: record.id, parent_module: module, parent_name: getRecordName(record) };
      return (Array.isArray(related) ? related : []).map((entry) =>
        app.data.createBean(String(entry._module), { ...entry, ...place }),
      );
    }),
  );
}

/** Loads the stored positions, by the ids of their records. */
async function readGeocodes(records: TarvoBean[]): Promise<Map<string | undefined, TarvoBean>> {
  if (!records.length) return new Map();
  const geocodes = app.data.createBeanCollection('Geocode');
  const filter = [
    buildFilterDef('parent_id', '$in', [...new Set(records.map(({ id }) => id))]),
    buildFilterDef('geocoded', '$equals', true),
    buildFilterDef('deleted', '$equals', false),
  ];
  await fetchFromServer(geocodes, { filter, limit: records.length });
  const placed = geocodes.filter((geocode) => getPosition(geocode) !== undefined);
  return new Map(placed.reverse().map((geocode) => [String(geocode.get('parent_id')), geocode]));
}

export function getPosition(geocode: TarvoBean | undefined): Coordinates | undefined {
  const latitude = Number(geocode?.get('latitude')) || 0;
  const longitude = Number(geocode?.get('longitude')) || 0;
  return latitude || longitude ? { latitude, longitude } : undefined;
}

const getAddressFields = (module: string) =>
  Object.values(getAddressFieldGroupsFromModuleFields(module)).flatMap((group) =>
    group.map(({ name }) => name),
  );

/** Whether the address is missing. Lists only load the fields that they show. */
function lacksAddress(record: TarvoBean): boolean {
  return getAddressFields(record.module).some((name) => !record.has(name));
}

const readAddresses = (records: BeanCollection) =>
  readRecords(records, [...getAddressFields(records.module), 'name']);
