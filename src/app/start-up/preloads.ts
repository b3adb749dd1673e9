import { groupBy, isEmpty, pickBy } from 'lodash-es';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { membersOf, recordsOf } from '../../framework/utils/members';
import { logError } from '../logger';

const TEMPLATES_KEY = 'modulePdfTemplates';

/** Loads the user's dashboards in advance, so that the first one opens quickly. */
export async function preloadDashboards(): Promise<void> {
  const { dashboards } = app.tarvo;
  if (!app.supportedFeatures.dashboards) return;
  try {
    dashboards.reset();
    dashboards.start();
    await dashboards.fetchDashboards();
  } catch (error) {
    logError("Couldn't preload dashboards. Error: ", error);
    app.dialogs.showAlert(app.lang.get('ERR_MOBILE_DASHBOARDS_FETCHING'));
  }
}

/** Stores which PDF templates the server has published for the given modules, or for all modules if none are given. */
export async function preloadPdfTemplates(modules: string[] = []): Promise<void> {
  const known = Object.keys(app.metadata.getModules());
  const candidates = modules.length ? modules.filter((module) => known.includes(module)) : known;
  app.cache.cut(TEMPLATES_KEY);
  if (!candidates.length || !app.supportedFeatures.pdfDownload) return;
  try {
    const templates = groupBy(await readPublishedTemplates(), 'base_module');
    const wanted = pickBy(templates, (_templates, module) => candidates.includes(module));
    if (!isEmpty(wanted)) app.cache.set(TEMPLATES_KEY, wanted);
  } catch (error) {
    logError('Failed to load templates from PdfManager: \r\n', error);
  }
}

/** The server sends the templates in pages. */
async function readPublishedTemplates(offset?: number): Promise<Attributes[]> {
  const params = { max_num: 20, filter: [{ $and: [{ published: 'yes' }] }], offset };
  const page = await app.api.callAsync('read', app.api.buildURL('PdfManager', 'read', null, params));
  const next = Number(membersOf(page).next_offset);
  return [...recordsOf(page), ...(next > (offset ?? 0) ? await readPublishedTemplates(next) : [])];
}
