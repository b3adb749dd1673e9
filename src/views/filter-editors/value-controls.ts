import { app } from '../../framework/app';
import { getFilterControl } from '../../framework/metadata/field-types';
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

/** The field, operator and value of a condition. */
export interface Comparison {
  field?: FieldDefinition;
  operator?: string;
  /** The module that contains the field. */
  module: string;
  /** The options for a field that holds user names. */
  users?: Record<string, string>;
}

/** Overrides for every control: validation rules and defaults for records don't apply to filter values. */
const FREE = { required: false, enforced: false, default: undefined };

const getRadiusControls = (): ViewField[] => [
  {
    name: 'radius',
    label: 'LBL_RADIUS',
    type: 'int',
    ...FREE,
    default: app.config.korvelMaps.defaultMapRadius,
  },
  {
    name: 'unitType',
    label: 'LBL_SELECT_UNIT_TYPE',
    type: 'enum',
    placeholder: 'LBL_SELECT_PARAM',
    options: DISTANCE_UNITS,
    default: getDefaultUnit(),
  },
];

/** Conditions with special controls for their value, by operator. */
const CONTROLS: Record<string, () => ViewField[]> = {
  $in_radius_from_coords: getRadiusControls,
  $in_radius_from_zip: () => [
    ...getRadiusControls(),
    { name: 'countries', label: 'LBL_COUNTRY', type: 'enum', options: getCountries(), ...FREE },
    { name: 'zipCode', label: 'LBL_ZIP_CODE', type: 'text', ...FREE },
  ],
};

/** The control refers to the field, because only the server may know its options. */
const asChoice = ({ operator, module, field }: Comparison) => ({
  type: isMultiselectOperator(operator) ? 'multienum' : 'enum',
  initOptions: { module, field: field?.name },
});

/** The controls of field types that use a different one in filters than in records. */
const OWN_CONTROLS = {
  text: () => ({ type: 'text' }),
  flag: ({ field }: Comparison) => ({ type: 'enum', options: field?.options ?? 'filter_checkbox_dom' }),
  choice: asChoice,
  records: ({ operator }: Comparison) => (isMultiselectOperator(operator) ? { type: 'filter-field' } : {}),
  users: (comparison: Comparison) => ({ ...asChoice(comparison), options: comparison.users }),
};

/** Returns the controls for entering the value of a condition. */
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
  const control = getFilterControl(type);
  return {
    ...field,
    type,
    ...(control && OWN_CONTROLS[control](comparison)),
    ...FREE,
    name,
    label: 'LBL_FILTER_VALUE',
  };
}
