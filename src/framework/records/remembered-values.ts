import { difference } from 'lodash-es';
import { app } from '../app';
import { copyAttributes } from './bean-changes';
import type { ContextAttributes } from './context';
import { TarvoBean } from './tarvo-bean';

/**
 * Copies values as plain data, also the records among them. The returned function makes them anew, even if the app has got
 * other metadata in the meantime.
 */
export function rememberValues(values: ContextAttributes): () => ContextAttributes {
  const makers = Object.entries(values).map(([name, value]) => [name, remember(value)] as const);
  return () => Object.fromEntries(makers.map(([name, make]) => [name, make()]));
}

function remember(value: unknown): () => unknown {
  if (value instanceof TarvoBean) return rememberRecord(value);
  const kept = copyAttributes({ value });
  return () => copyAttributes(kept).value;
}

function rememberRecord(record: TarvoBean): () => TarvoBean {
  const { module, link, isCopied, relatedAttributes, conversion, _persistentOptions } = record;
  const values = copyAttributes(record.attributes);
  const parent = link && { module: link.bean.module, values: copyAttributes(link.bean.attributes) };
  return () => {
    const made = app.data.createBean(module, copyAttributes(values));
    // The record may lack some defaults on purpose.
    const added = difference(Object.keys(made.attributes), Object.keys(values));
    made.set(Object.fromEntries(added.map((name) => [name, undefined])), { unset: true });
    if (parent) made.link = { ...link, bean: app.data.createBean(parent.module, parent.values) };
    return Object.assign(made, { isCopied, relatedAttributes, conversion, _persistentOptions });
  };
}
