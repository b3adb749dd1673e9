import type { SampleData, SampleFile, SampleRecord } from '../../module-definition.ts';
import { type ModuleName, moduleNames } from '../../modules/module-names.ts';
import { everybody } from '../../modules/teams.ts';
import type { Subject } from '../words/work.ts';
import { Clock } from './clock.ts';
import { Random } from './random.ts';

/** The values that most records share: the assigned user, and the age in days. */
export interface Origin {
  owner: string;
  age: number;
}

export type FileContent = Pick<SampleFile, 'name' | 'type' | 'content'>;

const tagNames = [
  'Key customer',
  'Family business',
  'Spring fair',
  'Newsletter',
  'Reference',
  'Slow payer',
  'Green energy',
];

/** Collects the sample data: records and pairs are added one by one. */
export class World {
  readonly random = new Random(20260531);
  readonly clock: Clock;
  readonly data: Required<SampleData> = { records: {}, links: {}, files: [] };
  readonly #planned = new Set<string>();
  readonly #tags: { id: string; name: string; name_lower: string }[];

  constructor(now: Date) {
    this.clock = new Clock(now);
    this.#tags = tagNames.map((name) => {
      const record = { name, name_lower: name.toLowerCase() };
      return { id: this.add('Tags', { owner: 'user-teresa', age: 400 }, record).id, ...record };
    });
  }

  /** Adds a record. Its id consists of the module and a number: the third account is "account-3". */
  add(module: ModuleName, { owner, age }: Origin, fields: Record<string, unknown>): SampleRecord {
    const { random, clock } = this;
    const records = this.data.records[module] ?? [];
    this.data.records[module] = records;
    const prefix = moduleNames[module].singular.en_us.toLowerCase().replace(' ', '-');
    const changed = random.whole(0, Math.min(age, 60));
    const record = {
      id: `${prefix}-${records.length + 1}`,
      date_entered: clock.past(age, random.whole(8, 12), random.whole(0, 59)),
      date_modified: clock.past(changed, random.whole(13, 17), random.whole(0, 59)),
      created_by: owner,
      modified_user_id: owner,
      assigned_user_id: owner,
      team_name: everybody,
      tag: [],
      ...fields,
    };
    records.push(record);
    return record;
  }

  link(relationship: string, left: string, right: string): void {
    const pairs = this.data.links[relationship] ?? [];
    this.data.links[relationship] = pairs;
    pairs.push([left, right]);
  }

  attach(module: ModuleName, id: string, field: string, content: FileContent): void {
    this.data.files.push({ module, id, field, ...content });
  }

  /**
   * Picks a subject that the user doesn't have on this working day yet: two alike would look like one that is shown twice.
   */
  plan(subjects: Subject[], owner: string, workday: number): Subject {
    const keyOf = ([name]: Subject) => `${owner} ${workday} ${name}`;
    const free = subjects.filter((subject) => !this.#planned.has(keyOf(subject)));
    const subject = this.random.pick(free.length ? free : subjects);
    this.#planned.add(keyOf(subject));
    return subject;
  }

  /** Usually no tags, sometimes one or two. */
  tags(): unknown[] {
    const { random } = this;
    return random.chance(0.25) ? random.some(this.#tags, random.whole(1, 2)).map((tag) => ({ ...tag })) : [];
  }
}
