import { expect, vi } from 'vitest';
import type { AccessMap } from '../../framework/access/access-map';
import { RestClient } from '../../framework/api/rest-client';
import { FaultyNetwork } from '../../framework/api/test-faulty-network';
import { createMemoryStore } from '../../framework/api/tokens';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { startScreens } from '../../test-screens';
import type { Area } from '../../ui/areas/area';
import { enterArea } from '../../ui/areas/area-loader';
import { type EditView, getEditForm } from './edit-view';

/** The address of the test's own sample server. */
let address = '';

/** The app's questions to the user. Says yes to all of them. */
export const showConfirm = vi.fn(async (_question: string, _options?: object) => true);

/**
 * Starts the screens with a sample server in its first state, and signs Max in. Test files run at the same time, so each
 * needs a server of its own.
 */
export async function startWithServer(name: string, ...areas: Area[]): Promise<FaultyNetwork> {
  address = `/_servers/${name}/rest/v11_20`;
  await fetch(`/_servers/${name}/_sample/reset`, { method: 'POST' });
  return startAgain(...areas);
}

/** Starts the screens once more, and lets the server go on. */
export async function startAgain(...areas: Area[]): Promise<FaultyNetwork> {
  startScreens();
  for (const area of areas) enterArea(area);
  const network = new FaultyNetwork();
  await connectAs('max', network);
  app.dialogs.showConfirm = showConfirm;
  return network;
}

async function connectAs(name: string, { http }: FaultyNetwork): Promise<void> {
  const keyValueStore = createMemoryStore();
  keyValueStore.set('AuthAccessToken', await signIn(name));
  app.api = new RestClient({ http, keyValueStore, serverUrl: address });
}

/** Continues as Sally with these rights, which the server enforces, too. */
export async function continueWithRights(acl: AccessMap, network: FaultyNetwork): Promise<void> {
  const body = JSON.stringify({ user: 'user-sally', acl });
  await fetch(address.replace('rest/v11_20', '_sample/rights'), { method: 'POST', body });
  await connectAs('sally', network);
  app.user.set({ acl });
}

async function signIn(name: string): Promise<string> {
  const body = JSON.stringify({ grant_type: 'password', username: name, password: name });
  const answer = await fetch(`${address}/oauth2/token`, { method: 'POST', body });
  return (await answer.json()).access_token;
}

/** Sends a colleague's request, which has to succeed. */
export async function sendAsColleague(
  method: string,
  path: string,
  data: Attributes | FormData,
): Promise<void> {
  const body = data instanceof FormData ? data : JSON.stringify(data);
  const headers = { 'OAuth-Token': await signIn('teresa') };
  expect((await fetch(`${address}/${path}`, { method, headers, body })).status).toBe(200);
}

export const read = async (path: string, query = {}): Promise<Attributes> =>
  membersOf(await app.api.callAsync('read', app.api.buildURL(path, undefined, null, query)));

/** Stores a new record and returns its id. */
export async function create(module: string, values: Attributes): Promise<string> {
  const answer = await app.api.callAsync('create', app.api.buildURL(module, 'create'), values);
  return String(membersOf(answer).id);
}

export interface LoadedForm {
  form: EditView;
  record: TarvoBean;
}

/** Opens the form at an address, and waits until it has loaded its record. */
export function openForm(address: string, data?: Record<string, unknown>): Promise<LoadedForm> {
  app.controller.navigate(address, { data });
  return waitForForm();
}

export async function waitForForm(): Promise<LoadedForm> {
  const find = () => getEditForm(app.controller.layoutManager.getRecordLayout()?.getMainView());
  await expect.poll(() => find()?.isCreate || find()?._modelBackup).toBeTruthy();
  const form = find();
  if (!form?.model) throw new Error('There is no form.');
  return { form, record: form.model };
}
