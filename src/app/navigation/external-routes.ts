import { compact } from 'lodash-es';
import { app } from '../../framework/app';
import { parseQueryString } from '../utils/query-string';

/** First parts of the server's web addresses that can be followed by a module. */
const ROOTS = ['home', 'search', 'recents', 'dashboards'];
const OFFLINE_SCREENS = ['TxLog', 'offlineStats', 'offlineSettings'];

/**
 * Converts an address of the server's web pages, without its "#", to a route of the app. Returns an empty string for
 * the default view, and false if the app has no such screen. Routes of the app stay unchanged.
 */
export function convertExternalRoute(route: string): string | false {
  if (route === 'activities') return 'Activities';
  if (!route || route === 'logout' || isFixedRoute(route)) return route;
  const [module = '', ...rest] = route.split('/');
  if (module === 'bwc') return convertLegacyRoute(rest[0]);
  return ROOTS.includes(module.toLowerCase()) ? convertBelowRoot(route, module, rest) : convert(module, rest);
}

/** Returns whether the address belongs to a screen without parameters, such as the settings. */
function isFixedRoute(address: string): boolean {
  return app.stepRegistry.getRoutes().some(({ route }) => route === address && !route.includes(':'));
}

/** Older pages of the server have module, action and record in the query string. */
function convertLegacyRoute(page = ''): string | false {
  const query = parseQueryString(page.slice(page.indexOf('?') + 1));
  const read = (name: string) => {
    const value = query[name];
    return typeof value === 'string' ? value : '';
  };
  const module = read('module');
  const record = read('record');
  const action = read('action').toLowerCase();
  if (action === 'detailview' && record) return convert(module, [record]);
  if (action !== 'editview' || record) return module;
  const parent = [read('parent_type'), read('parent_id')];
  if (!module || !parent.every(Boolean)) return module && convert(module, ['create']);
  return [...parent, 'link', module.toLowerCase(), 'create'].join('/');
}

function convertBelowRoot(route: string, root: string, [module = '', ...rest]: string[]): string | false {
  if (root === 'Dashboards') return route;
  if (root === 'Home' && module && !rest.length) return `Dashboards/${module}`;
  if (app.metadata.getModuleNames().includes(module)) {
    return rest.length ? convert(module, rest, `${root}/`) : route;
  }
  return root.toLowerCase() === 'home' ? app.router.DEFAULT_ROUTE : root;
}

/** Converts an address of a module. Keeps the root in front of it. */
function convert(module: string, rest: string[], root = ''): string | false {
  const whole = root + [module, ...rest].join('/');
  const [first, second, third, fourth, fifth] = rest;
  if (module === 'zulo_Inbox') {
    const isCase = second === 'layout' && third === 'show-case';
    return isCase ? root + compact([module, first, fourth]).join('/') : whole;
  }
  if (module === 'Offline') return isOfflineScreen(rest) && whole;
  if (module === 'Configure' || module.startsWith('createCall')) return whole;
  if (module === 'error') return !second && whole;
  if (app.metadata.getModule(module) && [second, fifth].includes('Dashboards')) return whole;
  if (first === 'offline' && second === 'TxLog' && third) return whole;
  return Boolean(module) && convertRecordRoute(module, rest, root, whole);
}

function isOfflineScreen([screen = '', ...rest]: string[]): boolean {
  return !screen || (OFFLINE_SCREENS.includes(screen) && (!rest.length || screen === 'TxLog'));
}

/** Converts the address of a record, of an action on it, or of its related records. */
function convertRecordRoute(module: string, rest: string[], root: string, whole: string): string | false {
  const [id, part, link, relatedId, action] = rest;
  if (id === 'create') {
    return app.config.modules.nonCreatableModules.includes(module) ? module : `${root}${module}/create`;
  }
  if (id === 'vcard-import') return false;
  if (!id) return module;
  if (!part) return `${root}${module}/${id}`;
  if (part === 'edit' || part === 'related-maps') return whole;
  if (part === 'links') return ['create', 'associate'].includes(link ?? '') ? whole : module;
  if (part !== 'link') return module;
  const isCall = link === 'calls' && relatedId?.split('?')[0] === 'createCall';
  return Boolean(link) && (!action || action === 'edit' || isCall) && whole;
}
