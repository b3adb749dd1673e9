/** Writes a value's texts in Base64, as buttons are sent to clients. */
function encode(value: unknown): unknown {
  if (typeof value === 'string') return btoa(value);
  if (typeof value !== 'object' || value === null) return value;
  return Object.fromEntries(Object.entries(value).map(([key, member]) => [key, encode(member)]));
}

const setStatus = (status: string) => ({
  id: 'status',
  actionType: 'update-record',
  orderNumber: 0,
  properties: {
    autoSave: true,
    fieldsToBeUpdated: {
      status: { fieldName: 'status', isCalculated: false, formula: '', value: { status } },
    },
  },
});

const button = (buttonId: string, orderNumber: number, label: string, status: string, formula = '') => ({
  buttonId,
  orderNumber,
  properties: { label, isDependent: formula !== '', formula, stopOnError: true },
  actions: { status: setStatus(status) },
});

/** Buttons that move a case on: one for every case, one for new cases only. */
export const caseButtons = JSON.stringify(
  encode({
    buttons: {
      solved: button('solved', 1, 'Solved', 'Closed'),
      start: button('start', 0, 'Start work', 'Assigned', 'equal($status, "New")'),
    },
    settings: { type: 'buttonGroup', size: 'default', showFieldLabel: false, hideOnEdit: true },
  }),
);
