import { getIconClass } from '../../ui/template-helpers/module-icon';

export type MarkKind = 'checkbox' | 'radio';

/** How the items of a list show that they are selected. */
export interface SelectionMark {
  markClass: string;
  iconOn: string;
  iconOff: string;
  /** Class of a selected item. */
  selectedClass: string;
}

const MARKS: Record<MarkKind, Pick<SelectionMark, 'markClass' | 'selectedClass'>> = {
  checkbox: { markClass: 'checkbox-icon', selectedClass: 'item-checkbox_checked' },
  radio: { markClass: 'radio-icon', selectedClass: 'list-item-radio--selected' },
};

export function getSelectionMark(kind: MarkKind): SelectionMark {
  const getIcon = (state: 'On' | 'Off') => getIconClass(`edit.${kind}${state}`) ?? '';
  return { ...MARKS[kind], iconOn: getIcon('On'), iconOff: getIcon('Off') };
}
