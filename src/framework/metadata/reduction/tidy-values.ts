import { isObject } from 'lodash-es';
import { readFlag } from '../../utils/is-on';
import { membersOf } from '../../utils/members';

/**
 * The paths of flags. `default` is one only in lists, where it says whether the field is shown at first: in the definition
 * of a field it's a value, which can be "0".
 */
const FLAG =
  /\.(required|readonly|calculated|enforced|visible|display_tab|quick_create|copyData|unified_search|predefined_filter|primary|lazy_loaded|disable_\w+|show_\w+|is\w+|(auto_|can[A-Z]|duplicateCheck)\w+)$|abled?$|iews\.[\w-]*list\..+\.default$/;
const LABEL = /^\.(app|mod)_/;

/** Turns flags that a server has sent as text into flags, because "0" would count as set, and numbers among labels into text. */
export function tidyValues(part: unknown, path = ''): void {
  const members = membersOf(part);
  for (const [name, value] of Object.entries(members)) {
    const inner = `${path}.${name}`;
    if (isObject(value)) tidyValues(value, inner);
    else if (LABEL.test(inner)) members[name] = String(value ?? '');
    else if (readFlag(value) !== value && FLAG.test(inner)) members[name] = readFlag(value);
  }
}
