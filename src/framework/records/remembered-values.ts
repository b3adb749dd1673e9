import { difference, isArray, isPlainObject, mapValues } from 'lodash-es';
import { app } from '../app';
import { membersOf } from '../utils/members';
import { copyAttributes } from './bean-changes';
import { BeanCollection } from './bean-collection';
import { MixedBeanCollection } from './mixed-bean-collection';
import type { Attributes } from './model';
import { TarvoBean } from './tarvo-bean';

/** A record as plain data. */
interface PlainRecord
  extends Pick<TarvoBean, 'isCopied' | 'relatedAttributes' | 'conversion' | '_persistentOptions'> {
  $record: string;
  values: Attributes;
  link?: { name: string; isNew?: boolean; module: string; values: Attributes };
}

/** A list of records as plain data. */
interface PlainList {
  $list: string;
  records: PlainRecord[];
}

/** Copies a value as plain data, wherever it contains records. Files and functions stay as they are. */
export function toPlain(value: unknown): unknown {
  if (value instanceof TarvoBean) return describeRecord(value);
  if (value instanceof BeanCollection && !(value instanceof MixedBeanCollection))
    return { $list: value.module, records: value.map(describeRecord) } satisfies PlainList;
  if (isArray(value)) return value.map(toPlain);
  if (isPlainObject(value)) return mapValues(membersOf(value), toPlain);
  return copyAttributes({ value }).value;
}

/** Makes the value of `toPlain` anew. */
export function fromPlain(plain: unknown): unknown {
  if (isArray(plain)) return plain.map(fromPlain);
  if (!isPlainObject(plain)) return plain;
  if (isRecord(plain)) return makeRecord(plain);
  if (isList(plain)) return app.data.createBeanCollection(plain.$list, plain.records.map(makeRecord));
  return mapValues(membersOf(plain), fromPlain);
}

/** Makes a list of records anew. */
export const recordsFromPlain = (plain: unknown): TarvoBean[] =>
  [fromPlain(plain)].flat().filter((record) => record instanceof TarvoBean);

const isRecord = (plain: unknown): plain is PlainRecord => '$record' in membersOf(plain);
const isList = (plain: unknown): plain is PlainList => '$list' in membersOf(plain);

function describeRecord(record: TarvoBean): PlainRecord {
  const { module, link, isCopied, relatedAttributes, conversion, _persistentOptions } = record;
  const { name = '', isNew, bean } = link ?? {};
  return {
    // The entries of a fixed set belong to no module.
    $record: module ?? '',
    values: copyAttributes(record.attributes),
    link: bean && { name, isNew, module: bean.module, values: copyAttributes(bean.attributes) },
    isCopied,
    relatedAttributes,
    conversion,
    _persistentOptions,
  };
}

function makeRecord({ $record: module, values, link, ...others }: PlainRecord): TarvoBean {
  const made = app.data.createBean(module, copyAttributes(values));
  // The record may lack some defaults on purpose.
  const added = difference(Object.keys(made.attributes), Object.keys(values));
  made.set(Object.fromEntries(added.map((name) => [name, undefined])), { unset: true });
  if (link) {
    const { name, isNew, module: parentModule, values: parentValues } = link;
    made.link = { name, isNew, bean: app.data.createBean(parentModule, copyAttributes(parentValues)) };
  }
  return Object.assign(made, others);
}
