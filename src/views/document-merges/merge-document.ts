import { map } from 'lodash-es';
import { app } from '../../framework/app';
import { BeanCollection } from '../../framework/records/bean-collection';
import type { FilterClause } from '../../framework/records/filter-clause';
import type { Attributes } from '../../framework/records/model';
import { getRecordName } from '../../framework/records/record-names';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { isOn } from '../../framework/utils/is-on';
import { checkSent } from '../../offline/check-sent';
import { choose } from '../../plugins/choices';
import { pick } from '../../ui/pick';
import { letServerCreate } from '../actions/let-server-create';

const MERGES = 'DocumentMerges';

/** Whether the document keeps the template's format or is converted to PDF. */
export type MergeWay = 'merge' | 'convert';

type Subject = TarvoBean | BeanCollection;

/**
 * Lets the user choose a format and a template. The server then creates the document, which appears in the list later.
 */
export async function mergeDocument(subject: Subject): Promise<void> {
  if (!(await checkSent(listRecords(subject)))) return;
  const way = await chooseWay();
  if (!way) return;
  app.analyticsPendo.trackEvent('docMerge_docMerge');
  const template = await chooseTemplate(subject);
  const isOnShow = app.controller.layoutManager.watchShown();
  if (!template || !(await performDocMerge(subject, way, template))) return;
  if (isOnShow()) app.controller.navigate(MERGES);
  const messages = app.lang.get('LBL_MERGE_REFRESH', MERGES);
  app.alert.show('merge_sync', { level: 'info', messages, autoClose: true, autoCloseDelay: 5000 });
}

const listRecords = (subject: Subject) => (subject instanceof BeanCollection ? subject.models : [subject]);

async function chooseWay(): Promise<MergeWay | undefined> {
  const ways: Record<string, MergeWay> = {
    [app.lang.get('LBL_MERGE_TEMPLATE_PDF_BUTTON_LABEL')]: 'convert',
    [app.lang.get('LBL_MERGE_TEMPLATE_BUTTON_LABEL')]: 'merge',
  };
  const chosen = await choose(Object.keys(ways), { title: 'LBL_SELECT_ACTION' });
  return chosen === undefined ? undefined : ways[chosen];
}

async function chooseTemplate(subject: Subject): Promise<Attributes | undefined> {
  // Only letters can be created for several records at once.
  const wanted: FilterClause[] = [
    { template_module: subject.module },
    ...(subject instanceof BeanCollection ? [{ file_ext: 'docx' }] : []),
  ];
  const [template] =
    (await pick({
      module: 'DocumentTemplates',
      title: app.lang.get('LBL_DOC_MERGES_SELECT_TEMPLATE'),
      populateListFields: ['filename', 'use_revisions', 'file_ext', 'label_merging', 'template_module'],
      getListStateParams: ({ filter = [], ...options }) => ({
        ...options,
        filter: [filter, wanted].flat(),
      }),
    })) ?? [];
  return template?.attributes;
}

/** Asks the server to create the document. Returns false after an error, which the user has already seen. */
export async function performDocMerge(
  subject: Subject,
  way: MergeWay,
  template: Attributes,
): Promise<boolean> {
  const records = listRecords(subject);
  if (!(await checkSent(records))) return false;
  const mergeType = getMergeType(way, template, subject instanceof BeanCollection);
  if (!mergeType) {
    const messages = app.lang.get('LBL_MERGE_NOT_SUPPORTED', MERGES);
    app.alert.show('merge_error', { level: 'error', messages, autoClose: true });
    return false;
  }
  const { id, name, use_revisions } = template;
  const data = {
    mergeType,
    templateName: name,
    templateId: id,
    recordModule: subject.module,
    useRevision: use_revisions === undefined || isOn(use_revisions),
    ...(subject instanceof BeanCollection
      ? { selectedRecords: subject.map(describe) }
      : { recordId: subject.id }),
  };
  const url = app.api.buildURL('DocumentMerge', 'merge');
  const loader = { method: 'create', url, data, apiOptions: { ignoresAnswer: true } } as const;
  const isDone = await letServerCreate({
    module: MERGES,
    name: `merge ${id} ${map(records, 'id').join()}`,
    send: () => app.data.syncAsync({ loader, alerts: { success: false, error: () => '' } }).then(() => true),
  });
  return Boolean(isDone);
}

const describe = (record: TarvoBean) => ({
  id: record.id,
  name: getRecordName(record),
  module: record.module,
});

/** Types of templates that only work for a single record. */
const SINGLE_TYPES = new Map<unknown, string>([
  ['pptx', 'presentation'],
  ['xlsx', 'excel'],
]);

/** The server's name for this kind of merge. Undefined if the template doesn't support several records. */
export function getMergeType(
  way: MergeWay,
  { file_ext, label_merging }: Attributes,
  isForSeveral: boolean,
): string | undefined {
  const single = SINGLE_TYPES.get(file_ext);
  const isForLabels = isOn(label_merging);
  if (isForSeveral ? single : isForLabels && !single) return undefined;
  if (!isForSeveral && !single) return way;
  const type = single ?? (isForLabels ? 'labelsgenerate' : 'multimerge');
  return way === 'convert' ? `${type}_convert` : type;
}
