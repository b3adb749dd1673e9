import { uniqBy } from 'lodash-es';
import { app } from '../../framework/app';
import { generateUUID } from '../../framework/utils';
import { pickPersonName } from './fake-values';

/** A caller that must be among the invented ones. */
export interface WantedCaller {
  name: string;
  phoneNumber: string;
}

const DATE = '2023-04-25T16:59:21+02:00';

/** Numbers have up to twelve digits. */
const NUMBERS = 1e12;

/** Replaces the phone's callers with the given number of invented ones. */
export async function generateCallerIdRecords(amount: number, wanted: WantedCaller[] = []): Promise<void> {
  const names = new Map(uniqBy(wanted, 'phoneNumber').map(({ name, phoneNumber }) => [phoneNumber, name]));
  while (names.size < amount) names.set(String(Math.floor(Math.random() * NUMBERS)), pickPersonName());
  const { callerIdStorage } = await app.areas.load('callerId');
  await callerIdStorage.drop();
  await callerIdStorage.initialize();
  const callers = [...names].map(([number, name]) => ({
    id: generateUUID(),
    module: 'Contacts',
    name,
    dateModified: DATE,
    phoneNumbers: [number],
    deleted: false,
  }));
  await callerIdStorage.saveRecords(callers);
}

/** Parses a text like "4930123-Ann; 4930124-Bob". Returns undefined if an entry has another format. */
export function readWantedCallers(text: string): WantedCaller[] | undefined {
  const entries = text.trim() ? text.split(';').map((entry) => entry.trim().split('-')) : [];
  const callers = entries.map(([number = '', name = '']) => ({ name, phoneNumber: number.trim() }));
  return callers.every(({ name, phoneNumber }) => name && /^\d+$/.test(phoneNumber)) ? callers : undefined;
}
