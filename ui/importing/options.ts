import type { ReadOptions } from '../../formats/reading/reader.ts';
import { defineOptions } from '../store/options.ts';

/** Readers get all of the group, and know the usual values of sampling and of pattern fields themselves. */
export const reverseEngineeringOptions = defineOptions('reverseEngineering', {
  fieldInference: { active: 'field' as ReadOptions['fieldOrder'] },
});
