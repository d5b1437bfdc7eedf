import type { JsonSchemaDraft } from '../../config/descriptors/jsonSchemaDrafts.ts';
import { checkFeature } from '../../config/features/features.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { breaksFormat } from '../../config/values/checks/formats.ts';
import { findValidForm } from '../../config/values/checks/samples.ts';
import type { Field } from '../../model/field.ts';
import { listOrEmpty, omit, pick } from '../../model/objects.ts';
import { typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import type { Values } from './draft.ts';

interface Filling {
  readonly target: TargetConfigs;
  readonly schemaDraft: JsonSchemaDraft;
  readonly field: Field;
  readonly values: Values;
}

/** Fills a field with those values of a draft that its type has, in the form of the model's JSON Schema draft. */
export const fillField = ({ target, schemaDraft, field, values }: Filling): Field => {
  const descriptors = getConfigStructureByItemAndCategory({ target, item: field, category: 'field' });
  const declared = descriptors.flatMap(({ fieldKeyword }) => fieldKeyword ?? []);
  const { sample, ...others } = schemaDraft === 'draft-04' ? values : withExclusiveLimits(values);
  const offered = Object.entries({ length: values['maxLength'], ...others }).filter(
    ([key, value]) => value !== undefined && !(key.startsWith('exclusive') && value === false),
  );
  const whole = {
    ...field,
    ...pick(Object.fromEntries(offered), [...declared, ...ofEveryType, ...listUnshown(values)]),
  };
  const { default: preset } = values;
  const filled = preset === undefined ? whole : withDefault(target, whole, preset);
  if (sample === undefined) return filled;

  // A date without a zone doesn't match the format as JSON Schema defines it.
  const described = breaksFormat(filled.format, sample) ? omit(filled, ['format']) : filled;
  const stored = getSample(target, described, sample);
  if (stored === undefined) return described;

  const item = getSampleItem(stored, declared.includes('examples') ? schemaDraft : 'draft-04');
  return { ...described, ...pick(item, declared) };
};

/** Keywords that the properties pane has no place for: enumerations of truth values, objects or lists. */
const listUnshown = ({ enum: choice }: Values): readonly string[] => {
  const values = listOrEmpty(choice);
  const isUnshown = values.some((value) => typeof value === 'boolean' || typeof value === 'object');
  // For a field of several types, an empty enumeration would leave no value of this type.
  return isUnshown || (Array.isArray(choice) && values.length === 0) ? ['enum'] : [];
};

const getSampleItem = (value: unknown, schemaDraft: JsonSchemaDraft): Values =>
  schemaDraft === 'draft-04' ? { sample: value } : { examples: [value] };

const withDefault = (target: TargetConfigs, field: Field, preset: unknown): Field => {
  const stored = 'default' in field ? getSample(target, field, preset) : undefined;

  return stored === undefined ? omit(field, ['default']) : { ...field, default: stored };
};

const getSample = (target: TargetConfigs, field: Field, value: unknown): unknown =>
  typeOf(field) === 'date' && checkFeature(target, 'enableReversingDateTypeAsISODate')
    ? `ISODate("${String(value)}")`
    : findValidForm({ target, field, value });

/** From draft 6 on, an exclusive limit is a number of its own, not a mark on the limit. */
const withExclusiveLimits = (values: Values): Values => ({
  ...values,
  ...(values['exclusiveMinimum'] === true && { exclusiveMinimum: values['minimum'], minimum: undefined }),
  ...(values['exclusiveMaximum'] === true && { exclusiveMaximum: values['maximum'], maximum: undefined }),
});

const ofEveryType = ['required', 'primaryKey', 'description', 'isPatternField', 'sampleName'];
