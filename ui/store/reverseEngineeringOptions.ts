import { defaultPatternOptions, type PatternOptions } from '../../formats/documents/patternFields.ts';
import type { RecordSampling } from '../../formats/documents/sampling.ts';
import { defineOptions } from './options.ts';

/** How files and databases are read. Readers get all of the group. */
export interface ReverseEngineeringOptions extends PatternOptions {
  readonly recordSampling: Required<RecordSampling>;
  /** `value` is the number of documents on a page. */
  readonly pagination: { readonly enabled: boolean; readonly value: number };
  /** In milliseconds. */
  readonly queryRequestTimeout: number;
  readonly includeSystemCollection: boolean;
  readonly includeEmptyCollection: boolean;
  readonly fieldInference: { readonly active: 'field' | 'alphabetical' };
}

export const reverseEngineeringOptions = defineOptions<ReverseEngineeringOptions>('reverseEngineering', {
  ...defaultPatternOptions,
  recordSampling: { active: 'absolute', absolute: { value: 1000 }, relative: { value: 1 }, maxValue: 10_000 },
  pagination: { enabled: false, value: 1000 },
  queryRequestTimeout: 120_000,
  includeSystemCollection: false,
  includeEmptyCollection: true,
  fieldInference: { active: 'field' },
});
