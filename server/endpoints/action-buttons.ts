import { escape as escapeMarkup } from 'lodash-es';
import { placeholderFiller } from '../crm/placeholders.ts';
import { evaluateFor } from '../crm/record-formulas.ts';
import type { StoredRecord } from '../crm/record-store.ts';
import { bodyMembers, isObject } from '../http/api-request.ts';
import type { Call } from './call.ts';
import { findRecord } from './records.ts';

/** Evaluates formulas for a record: which buttons it shows, and which values they set. */
export function evaluateExpressions(call: Call) {
  const { targetFields, targetModule, targetRecordId } = bodyMembers(call.request.body);
  const target = findTarget(call, targetModule, targetRecordId);
  const values = Object.entries(bodyMembers(targetFields)).flatMap(([name, field]) =>
    isObject(field) ? [[name, evaluate(target, field.formula)]] : [],
  );
  return Object.fromEntries(values);
}

export function evaluateAddress(call: Call) {
  const { keepTempFieldForCalculatedURL, recordType, recordId } = bodyMembers(call.request.body);
  const { formula } = bodyMembers(bodyMembers(keepTempFieldForCalculatedURL).buildUrlTempField);
  return { buildUrlTempField: { value: evaluate(findTarget(call, recordType, recordId), formula) } };
}

/** Fills an email template with the values of a record, and finds the recipients. */
export function evaluateEmailTemplate(call: Call) {
  const { emailToData, targetTemplateId, targetRecordModule, targetRecordId } = bodyMembers(
    call.request.body,
  );
  const target = findTarget(call, targetRecordModule, targetRecordId);
  const template = findTarget(call, 'EmailTemplates', targetTemplateId).record;
  const address = String(evaluate(target, bodyMembers(emailToData).formulaElement) || '');
  const fill = placeholderFiller(call, [target.record]);
  const { email_address, id } = address ? call.crm.addresses.enter(address) : {};
  return {
    emailTo: email_address ? [{ email_address, email_address_id: id }] : [],
    subject: fill(template.subject),
    body: fill(template.body_html, escapeMarkup),
    description: fill(template.description),
  };
}

interface Target {
  call: Call;
  record: StoredRecord;
}

function findTarget(call: Call, module: unknown, id: unknown): Target {
  return {
    call,
    record: findRecord({ ...call, names: { ...call.names, module: String(module), id: String(id) } }),
  };
}

function evaluate({ call: { crm, user }, record }: Target, formula: unknown): unknown {
  return evaluateFor({ crm, user, module: record._module }, record, String(formula ?? ''));
}
