/*
 * Turns an unchecked request body into a field definition, or throws an ApiError.
 */
import { ApiError } from '../http/api-error.ts';
import { bodyMembers } from '../http/api-request.ts';
import type { NewField } from '../metadata/metadata-source.ts';

/** Validates a field from JSON. Clients get it as if an administrator had added it. */
export function readNewField(body: unknown): NewField & { module: string } {
  // Defaults replace only missing members: without a label, the name `size` is also the label, but
  // null or an empty text fails the check below.
  const { module, name, type = 'varchar', label = name, options, required } = bodyMembers(body);
  for (const [member, value] of Object.entries({ module, name, type, label })) {
    if (typeof value !== 'string' || !value)
      throw new ApiError('invalid_parameter', `A field needs a ${member}`);
  }
  // Only a literal true makes the field required; the text "true" is dropped.
  return {
    ...{ module: String(module), name: String(name), type: String(type), label: String(label) },
    ...(options !== undefined && { options: String(options) }),
    ...(required === true && { required }),
  };
}
