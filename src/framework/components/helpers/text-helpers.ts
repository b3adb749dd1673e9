import type { HelperOptions } from 'handlebars';
import Handlebars from 'handlebars/runtime';
import { isNumber, isObject, isString } from 'lodash-es';
import { app } from '../../app';
import type { LabelContext } from '../../language/language';
import type { Context } from '../../records/context';
import type { TarvoBean } from '../../records/tarvo-bean';
import { escapeHtml } from '../../utils/text';

/** Helpers for labels, addresses and pieces of text. */
export const textHelpers = {
  arrayJoin: (items: unknown[], separator: string) => items.join(separator),
  buildRoute,
  eachOptions,
  fieldValue: (record: TarvoBean, name: string, { hash }: HelperOptions) =>
    record.get(name) || hash.defaultValue || '',
  firstChars: (text: string, count: number) => String(text ?? '').slice(0, count),
  getModuleName: (module: string, { hash }: HelperOptions) => app.lang.getModuleName(module, hash),
  log,
  nl2br,
  str,
};

/** The text of a label. The arguments are its key and, optionally, its module and the values for its placeholders. */
function str(key: string, ...rest: unknown[]): string {
  const [module, context] = rest.slice(0, -1);
  return app.lang.get(
    key,
    isString(module) ? module : undefined,
    isLabelContext(context) ? context : undefined,
  );
}

function isLabelContext(value: unknown): value is LabelContext {
  return isObject(value) || isString(value) || isNumber(value);
}

/** The address of a record's or module's screen. Missing arguments are taken from the record or the context. */
function buildRoute({ hash }: HelperOptions): string {
  const context: Context | undefined = hash.context;
  const model: TarvoBean | undefined = hash.model ?? context?.get('model');
  const module: string = hash.module ?? model?.module ?? context?.get('module');
  return app.router.buildRoute(module, hash.id ?? model?.id, hash.action) ?? '';
}

/** Renders the block for each entry of a list, given by its name or as values. */
function eachOptions(list: string | object, { fn }: HelperOptions): string {
  return getEntries(list)
    .map(([key, value]) => fn({ key, value }))
    .join('');
}

function getEntries(list: unknown): [key: string, value: unknown][] {
  if (!isString(list)) return isObject(list) ? Object.entries(list) : [];
  const texts = app.lang.getAppListStrings(list);
  return app.lang.getAppListKeys(list).map((key) => [key, texts[key]]);
}

/** Converts the text's line breaks to markup. */
function nl2br(text: string): Handlebars.SafeString {
  return new Handlebars.SafeString(escapeHtml(text).replace(/\r\n|\n\r|\r|\n/g, '<br>'));
}

/** Logs the current data and a value. */
function log(this: unknown, value: unknown): void {
  app.logger.debug('*****HBS: Current Context*****', this);
  app.logger.debug('*****HBS: Current Value*****', value);
  app.logger.debug('***********************');
}
