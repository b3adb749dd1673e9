/** Encodes the texts in a value as Base64, the format for buttons that clients expect. */
function encode(value: unknown): unknown {
  // `btoa` takes characters up to code 255 and throws for others, so a label with, say, a euro
  // sign would stop this module from loading. For example, 'Won' becomes 'V29u'.
  if (typeof value === 'string') return btoa(value);
  // Numbers and booleans stay as they are, so `orderNumber: 0` and `autoSave: true` keep their
  // types. The check for null is needed because its `typeof` is 'object' and `Object.entries`
  // throws on it.
  if (typeof value !== 'object' || value === null) return value;
  // Keys stay readable and just the values are encoded, at any depth. An array becomes an object
  // keyed by index: the list from `copied('name', 'amount')` ends up with the members "0" and "1".
  return Object.fromEntries(Object.entries(value).map(([key, member]) => [key, encode(member)]));
}

/**
 * The keys depend on the action type: `update-record` has `autoSave` and `fieldsToBeUpdated`,
 * `document-merge` has `id` and `pdf`. The compiler doesn't check that they fit together.
 */
type Properties = Record<string, unknown>;

/**
 * A button has no id of its own here: its key in the record passed to `describe` becomes the
 * `buttonId`.
 */
interface Button {
  label: string;
  /** The steps of the button, in order. */
  actions: [actionType: string, properties: Properties][];
  /** The button is only visible while this formula is true. */
  formula?: string;
}

/**
 * Turns buttons into the JSON string that is exported. The order of the keys sets `orderNumber`,
 * so moving a button in the source moves it for clients. Without a formula, `isDependent` is
 * false; in `caseButtons`, `start` gets order number 0 and `isDependent: true`.
 */
function describe(type: 'button' | 'buttonGroup' | 'dropdown', buttons: Record<string, Button>): string {
  const described = Object.entries(buttons).map(
    ([buttonId, { label, actions, formula = '' }], orderNumber) => [
      buttonId,
      {
        buttonId,
        orderNumber,
        properties: { label, isDependent: formula !== '', formula, stopOnError: true },
        actions: Object.fromEntries(
          actions.map(([actionType, properties], index) => {
            // The index keeps ids unique when a button repeats an action type. `farewell` has two
            // `update-record` steps, which become `farewell-1` and `farewell-2`; with equal ids,
            // the later step would replace the earlier one in the object.
            const id = `${buttonId}-${index}`;
            return [id, { id, actionType, orderNumber: index, properties }];
          }),
        ),
      },
    ],
  );
  const settings = { type, size: 'default', showFieldLabel: false, hideOnEdit: true };
  // Encoding comes before `JSON.stringify`, so the result is still JSON that can be parsed, with
  // encoded texts inside.
  return JSON.stringify(encode({ buttons: Object.fromEntries(described), settings }));
}

/**
 * Sets a field to a fixed value. The result is keyed by field name, so several can be spread into
 * one object, as `handOver` does with `given` and `computed`; for the same field, the last one
 * wins.
 */
const given = (fieldName: string, value: unknown) => ({
  [fieldName]: { fieldName, isCalculated: false, formula: '', value: { [fieldName]: value } },
});

/**
 * The counterpart of `given` for a value that results from a formula: `value` stays empty and
 * `isCalculated` is true.
 */
const computed = (fieldName: string, formula: string) => ({
  [fieldName]: { fieldName, isCalculated: true, formula, value: {} },
});

/**
 * Saves at once, unlike the `won` button, which has `autoSave: false`. These helpers are constants
 * that the exports below call while the module loads, so they have to stay above them.
 */
const setStatus = (status: string): Button['actions'][number] => [
  'update-record',
  { autoSave: true, fieldsToBeUpdated: given('status', status) },
];

/**
 * For fields with the same name in both records. Where the names differ, write the pair out, as
 * `handOver` does for `description`.
 */
const copied = (...names: string[]) => names.map((name) => ({ fieldName: name, parentFieldName: name }));

/** Buttons of a deal: one starts the next deal with the same customer, and one opens the form of a won deal. */
export const dealButtons = describe('buttonGroup', {
  followUp: {
    label: 'Follow-up deal',
    actions: [
      [
        'create-record',
        {
          module: 'Opportunities',
          mustLinkRecord: false,
          copyFromParent: false,
          autoCreate: false,
          attributes: given('opportunity_type', 'Existing'),
          parentAttributes: copied('name', 'account_name', 'amount'),
        },
      ],
    ],
  },
  won: {
    label: 'Won',
    actions: [['update-record', { autoSave: false, fieldsToBeUpdated: given('sales_stage', 'Closed Won') }]],
  },
});

/** Offers the same to a customer who pays in dollars. */
export const quoteButtons = describe('button', {
  dollars: {
    label: 'Copy in dollars',
    actions: [
      [
        'create-record',
        {
          module: 'Quotes',
          mustLinkRecord: false,
          copyFromParent: true,
          autoCreate: false,
          attributes: given('currency_id', 'usd'),
          parentAttributes: [],
        },
      ],
    ],
  },
});

/** Buttons for handling a case: one for new cases, one for all that aren't solved. */
export const caseButtons = describe('buttonGroup', {
  start: { label: 'Start work', actions: [setStatus('Assigned')], formula: 'equal($status, "New")' },
  solved: { label: 'Solved', actions: [setStatus('Closed')], formula: 'not(equal($status, "Closed"))' },
});

/** Every type of step, and one that clients don't know. */
export const moreCaseButtons = describe('dropdown', {
  handOver: {
    label: 'Hand over to Kwame',
    actions: [
      ['assign-record', { id: 'user-kwame', name: 'Kwame Mensah' }],
      [
        'create-record',
        {
          module: 'Tasks',
          mustLinkRecord: true,
          link: 'tasks',
          copyFromParent: false,
          autoCreate: true,
          attributes: { ...given('priority', 'High'), ...computed('name', 'concat("Look after: ", $name)') },
          parentAttributes: [{ fieldName: 'description', parentFieldName: 'description' }],
        },
      ],
    ],
  },
  answer: {
    label: 'Answer by email',
    actions: [
      [
        'compose-email',
        { id: 'email-template-1', emailToFormula: 'related($contacts, "email1")', zulo: false },
      ],
    ],
  },
  letter: {
    label: 'Write a letter',
    actions: [['document-merge', { id: 'document-template-1', pdf: true }]],
  },
  farewell: {
    label: 'Send a letter and close',
    actions: [
      ['document-merge', { id: 'document-template-1', pdf: true }],
      [
        'update-record',
        {
          autoSave: true,
          fieldsToBeUpdated: computed('description', 'concat($description, " We have sent a letter.")'),
        },
      ],
      setStatus('Closed'),
    ],
  },
  offer: {
    label: 'Offer a new machine',
    actions: [
      [
        'create-record',
        {
          module: 'Opportunities',
          mustLinkRecord: false,
          copyFromParent: true,
          autoCreate: false,
          attributes: {},
          parentAttributes: [],
        },
      ],
    ],
  },
  map: {
    label: 'Look up the customer',
    actions: [
      [
        'open-url',
        { calculated: true, url: '', formula: 'concat("https://search.example/?q=", $account_name)' },
      ],
    ],
  },
  postpone: {
    label: 'Answer tomorrow',
    actions: [
      [
        'update-record',
        { autoSave: false, fieldsToBeUpdated: computed('follow_up_datetime', 'addDays(today(), 1)') },
      ],
    ],
  },
  robot: { label: 'Send the robot', actions: [['start-robot', {}]] },
});
