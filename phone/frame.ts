import { INCOMING_CALL } from './callers.ts';
import { NOTIFICATION } from './push-notifications.ts';
import { SETTING_CHANGE } from './settings.ts';

/** The part of the window that the device may fill. */
const MARGIN = 0.95;

/**
 * The page `/phone`: shows the app in a frame the size of a phone, with controls for the phone's settings and events.
 */
const frame = find('iframe', HTMLIFrameElement);
const stage = find('main', HTMLElement);
const device = find('#device', HTMLFormElement);
const settings = find('#settings', HTMLFormElement);
const link = find('#link', HTMLFormElement);
const notification = find('#notification', HTMLFormElement);
const call = find('#call', HTMLFormElement);
const profile = find('#profile', HTMLFormElement);

/** The app only checks its platform when it starts, so load it again. */
function startApp(): void {
  note(device);
  frame.src = `/?phone=${frame.dataset.system}`;
}

/** Scales down a device that is larger than the window. */
function fitDevice(): void {
  const [width, height] = [stage.clientWidth / frame.offsetWidth, stage.clientHeight / frame.offsetHeight];
  frame.style.scale = String(Math.min(1, MARGIN * width, MARGIN * height));
}

/** An iPhone only reports its color scheme at the start, so load the app again. */
function changeSetting({ target }: Event): void {
  note(settings);
  const isColor = target instanceof HTMLInputElement && target.name === 'theme';
  if (isColor && frame.dataset.system === 'ios') frame.contentWindow?.location.reload();
  else frame.contentWindow?.dispatchEvent(new Event(SETTING_CHANGE));
}

function tellApp({ target }: Event): void {
  if (target instanceof HTMLButtonElement) frame.contentDocument?.dispatchEvent(new Event(target.value));
}

function openLink(event: Event): void {
  event.preventDefault();
  const route = new FormData(link).get('route');
  if (frame.contentWindow) frame.contentWindow.location.hash = String(route);
}

/** The user taps a notification that names a record. */
function tapNotification(event: Event): void {
  event.preventDefault();
  const [module_name, record_id] = String(new FormData(notification).get('record')).split('/');
  frame.contentWindow?.dispatchEvent(new CustomEvent(NOTIFICATION, { detail: { module_name, record_id } }));
}

/** Somebody calls the phone. */
function ring(event: Event): void {
  event.preventDefault();
  const detail = String(new FormData(call).get('number'));
  frame.contentWindow?.dispatchEvent(new CustomEvent(INCOMING_CALL, { detail }));
}

/** The company changes the managed settings of the phone. Empty fields are not set. */
function applyProfile(event: Event): void {
  event.preventDefault();
  const values = [...new FormData(profile)].filter(([, value]) => value);
  const change = Object.assign(new Event('managedConfigChange'), Object.fromEntries(values));
  frame.contentDocument?.dispatchEvent(change);
}

/** Stores the form's values on the frame, where the phone reads them, and for the next time that the page loads. */
function note(form: HTMLFormElement): void {
  const values = [...new FormData(form)].map(([name, value]) => [name, String(value)]);
  Object.assign(frame.dataset, Object.fromEntries(values));
  sessionStorage.setItem(getKey(form), JSON.stringify(values));
}

/** Reloading the page doesn't change the phone. */
function restore(form: HTMLFormElement): void {
  for (const [name, value] of JSON.parse(sessionStorage.getItem(getKey(form)) ?? '[]')) {
    const choices = form.elements.namedItem(name);
    if (choices instanceof RadioNodeList) choices.value = value;
  }
}

const getKey = ({ id }: HTMLFormElement) => `phone-page:${id}`;

function find<Type extends Element>(selector: string, type: new () => Type): Type {
  const element = document.querySelector(selector);
  if (element instanceof type) return element;
  throw new Error(`The page has no ${selector}`);
}

device.addEventListener('change', startApp);
settings.addEventListener('change', changeSetting);
link.addEventListener('submit', openLink);
profile.addEventListener('submit', applyProfile);
notification.addEventListener('submit', tapNotification);
call.addEventListener('submit', ring);
find('#events', HTMLElement).addEventListener('click', tellApp);
const resizing = new ResizeObserver(fitDevice);
for (const element of [stage, frame]) resizing.observe(element);
restore(device);
restore(settings);
note(settings);
startApp();
