/** What a choice is made from: records with everything that finds them, a fixed set, or as the opener says. */
export type PickerPreset = 'base' | 'staticItems' | 'none';
