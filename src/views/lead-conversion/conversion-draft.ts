import { mapKeys, mapValues, omit, pickBy } from 'lodash-es';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { listOf, membersOf } from '../../framework/utils/members';
import type { DraftPlace, KeptDraft } from '../drafts/drafts';
import { canWrite, describeItem, handOutTexts, labelTexts } from '../drafts/lost-texts';
import type { ConversionModule } from './conversion-modules';
import type { ConversionPlan, PlanData } from './conversion-plan';

/** Keeps the plan of a conversion, which returns like an unsaved form when the app has closed its screen. */
export class ConversionDraft {
  readonly #leadId: string;
  readonly #userId = app.user.get('id');

  constructor(leadId: string) {
    this.#leadId = leadId;
  }

  /** The same one for a lead that was opened in a list. */
  get #key(): string {
    return `Leads/${this.#leadId}/convert`;
  }

  get data(): PlanData | undefined {
    // Only `describe` stores this.
    return app.drafts?.getAll(this.#userId).get(this.#key)?.parts as PlanData | undefined;
  }

  /**
   * Returns the plan and removes the draft. Users get their texts for modules in which they may no longer create records, and for
   * fields that have been removed or closed.
   */
  take(modules: ConversionModule[]): PlanData | undefined {
    const { data } = this;
    const draft = app.drafts?.take(this.#userId, this.#key);
    const isLost = (_label: string, key: string) => {
      const [module = '', name = ''] = key.split('.');
      const isOpen = modules.some((each) => each.module === module);
      return !isOpen || !canWrite(app.data.createBean(module), name);
    };
    if (draft) handOutTexts({ ...draft, labels: pickBy(draft.labels, isLost) });
    return data;
  }

  describe(plan: ConversionPlan, place: DraftPlace): [screen: string, draft: KeptDraft] {
    return [this.#key, { ...place, ...describeTexts(plan), files: [], parts: plan.data }];
  }

  keep(plan: ConversionPlan, place: DraftPlace): void {
    app.drafts?.keep(this.#userId, ...this.describe(plan, place));
  }

  /** Ends it with the forms of its steps. If the lead can't be converted any more, the user can copy what they have written. */
  end({ isLost = false } = {}): void {
    const isOwn = ({ opening }: KeptDraft) => opening?.conversion === this.#leadId;
    const drafts = app.drafts?.takeAll(this.#userId, isOwn) ?? [];
    if (isLost) for (const draft of drafts) handOutTexts(draft);
    app.drafts?.write();
  }
}

/** The texts that the user has written for new records and their line items, and their labels. */
function describeTexts(plan: ConversionPlan): Pick<KeptDraft, 'labels' | 'values' | 'otherModules'> {
  const otherModules = plan.modules.map(({ module }) => module);
  const texts = otherModules.map((module) => {
    const entered = plan.getEntered(module);
    const record = app.data.createBean(module, entered);
    const items = listItems(record);
    const values = { ...entered, ...mapValues(items, (item) => describeItem(item, record)) };
    const labels = {
      ...labelTexts(record, entered),
      ...mapValues(items, (item) => app.lang.getModuleName(item.module)),
    };
    const name = app.lang.getModuleName(module);
    const addModule = (_value: unknown, field: string) => `${module}.${field}`;
    return {
      labels: mapKeys(
        mapValues(labels, (label) => `${name}, ${label}`),
        addModule,
      ),
      values: mapKeys(values, addModule),
    };
  });
  return {
    otherModules,
    labels: Object.assign({}, ...texts.map(({ labels }) => labels)),
    values: Object.assign({}, ...texts.map(({ values }) => values)),
  };
}

/** The line items that are created with the record, by their link and number. */
function listItems(record: TarvoBean): Record<string, TarvoBean> {
  const items = record.fieldsOfType('link').flatMap(({ name = '' }) =>
    listOf(membersOf(record.get(name)).create).map((values, index) => {
      // They already have the id that the server will give them.
      const item = app.data.createRelatedBean(record, null, name, omit(values, 'id'));
      return [`${name}.${index}`, item] as const;
    }),
  );
  return Object.fromEntries(items);
}
