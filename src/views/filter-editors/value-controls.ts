import type { FieldDefinition, ViewField } from '../../framework/metadata/metadata-types';
import { getCountries } from '../filters/countries';
import { DISTANCE_UNITS, getDefaultUnit } from '../filters/distance';
import {
  EMPTY_KEY,
  getOperatorType,
  isBetweenOperator,
  isDateRangeOperator,
  isDayCountOperator,
  isFilterWithoutOperatorWithValue,
  isMultiselectOperator,
  isOperatorWithoutValue,
} from '../filters/filter-operators';
import { filterRowFields } from '../filters/filter-rows';

/** What a condition compares, and how. */
export interface Comparison {
  field?: FieldDefinition;
  operator?: string;
  /** The module of the field. */
  module: string;
  /** Who can be chosen for a field that holds names of users. */
  users?: Record<string, string>;
}

/** Laid over every control: rules for the values of records don't hold for what these are compared with. */
const FREE = { required: false, enforced: false, default: undefined };

const getRadiusControls = (): ViewField[] => [
  { name: 'radius', label: 'LBL_RADIUS', type: 'int', ...FREE },
  {
    name: 'unitType',
    label: 'LBL_SELECT_UNIT_TYPE',
    type: 'enum',
    placeholder: 'LBL_SELECT_PARAM',
    options: DISTANCE_UNITS,
    default: getDefaultUnit(),
  },
];

/** Conditions whose value has a form of its own, by operator. */
const CONTROLS: Record<string, () => ViewField[]> = {
  $in_radius_from_coords: getRadiusControls,
  $in_radius_from_zip: () => [
    ...getRadiusControls(),
    { name: 'countries', label: 'LBL_COUNTRY', type: 'enum', options: getCountries(), ...FREE },
    { name: 'zipCode', label: 'LBL_ZIP_CODE', type: 'text', ...FREE },
  ],
};

const asText = () => ({ type: 'text' });

/** The control names the field, whose options can be known to the server alone. */
const asChoice = ({ operator, module, field }: Comparison) => ({
  type: isMultiselectOperator(operator) ? 'multienum' : 'enum',
  initOptions: { module, field: field?.name },
});

const asRecords = ({ operator }: Comparison) =>
  isMultiselectOperator(operator) ? { type: 'filter-field' } : {};

/** Types of fields whose values are compared by another control than the one that changes them in a record. */
const TYPES: Record<string, (comparison: Comparison) => Partial<ViewField>> = {
  htmleditable: asText,
  email: asText,
  bool: ({ field }) => ({ type: 'enum', options: field?.options ?? 'filter_checkbox_dom' }),
  enum: asChoice,
  radioenum: asChoice,
  relate: asRecords,
  teamset: asRecords,
  username: (comparison) => ({ ...asChoice(comparison), options: comparison.users }),
};

/** The controls in which the user enters what the field is compared with. */
export function getValueControls(comparison: Comparison): ViewField[] {
  const { field, operator = EMPTY_KEY } = comparison;
  if (isFilterWithoutOperatorWithValue(field?.name)) return [getParentControl()];
  const isComplete = isDateRangeOperator(operator) || isOperatorWithoutValue(operator);
  if (operator === EMPTY_KEY || isComplete) return [];
  const own = CONTROLS[operator];
  if (own) return own();
  if (isDayCountOperator(operator)) {
    return [{ name: 'tp_n_days', label: 'LBL_FILTER_VALUES', type: 'int', ...FREE }];
  }
  const names = isBetweenOperator(operator) ? filterRowFields.betweenFields : [filterRowFields.value];
  return names.map((name) => getValueControl(name, comparison));
}

function getParentControl(): ViewField {
  return {
    name: 'parent_name',
    label: 'LBL_LIST_RELATED_TO',
    type: 'parent',
    id_name: 'parent_id',
    options: 'parent_type_display',
  };
}

function getValueControl(name: string, comparison: Comparison): ViewField {
  const { field = { name } } = comparison;
  const type = getOperatorType(field);
  return { ...field, type, ...TYPES[type]?.(comparison), ...FREE, name, label: 'LBL_FILTER_VALUE' };
}
