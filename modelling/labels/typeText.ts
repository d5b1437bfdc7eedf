import { checkDependency } from '../../config/descriptors/checkDependency.ts';
import type { DependencyCondition } from '../../config/descriptors/dependencyCondition.ts';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { checkStrictlyFeatureByPath } from '../../config/features/features.ts';
import { memoize, memoizeFew } from '../../common/memoize.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { isFilledText } from '../../config/values/checks/propertyCheck.ts';
import type { Field } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, isRecord, ownValue } from '../../model/objects.ts';
import { getDependencyContext } from '../dependencyContext.ts';
import { getFieldMode, getFieldSubtype, isDocument, isSubschema, typeOf } from '../fieldTypes/fieldTypes.ts';

interface Reading {
  readonly target: TargetConfigs;
  /** Whether to show the most specific part of the type: its format, mode or subtype. */
  readonly enableAbbreviationMode: boolean;
  readonly model: Model;
}

interface TypedField {
  readonly field: Field;
  /** The ids from the entity down to the field. Only read where the type depends on the fields around it. */
  readonly path: IdPath;
}

/** A short text for a field's type, as the tree and the diagrams show it beside the name: "str", "varchar(20)". */
export const getTypeAbbreviation = (reading: Reading, typed: TypedField): string =>
  fieldTypeDecorator(reading, typed, cutGuillemets(getAbbreviationText(reading, typed.field)));

const getAbbreviationText = ({ target, enableAbbreviationMode }: Reading, field: Field): string => {
  const { fieldConfiguration, centralPaneConfigJSON } = target;
  const type = getShownType(target, field);
  const abbreviation = ownValue(fieldConfiguration.abbreviations, type)?.abbr ?? type;
  if (!enableAbbreviationMode) return abbreviation;

  const isJsonType = fieldConfiguration.parentChildMap.jsonTypes.types.includes(type) || jsonTypes.has(type);
  if (isJsonType) return abbreviation;

  const { format, synonym } = field;
  const details = [format, synonym, getFieldMode(field), getFieldSubtype(field)].filter(isFilledText);
  const short = details
    .map((detail) => ownValue(centralPaneConfigJSON.dbLevel.abbreviations, detail))
    .find(isFilledText);

  return short ?? details[0] ?? abbreviation;
};

/** The tables of abbreviations have types in guillemets, which only the tree diagram shows. */
const cutGuillemets = memoizeFew((text: string): string => text.replace(/[<>«»]/g, ''));

/** The types of JSON have no more specific part. */
const jsonTypes: ReadonlySet<string> = new Set(['string', 'number', 'integer', 'boolean', 'object', 'array', 'null']);

/**
 * An alternative of a document is shown with the type of its content, unless the target has types for such structures.
 */
const getShownType = (target: TargetConfigs, field: Field): string => {
  const isPlainSubschema =
    isSubschema(field) &&
    isDocument(target, typeOf(field)) &&
    checkStrictlyFeatureByPath(target, 'useChoicesAsStructureTypes') !== true;

  return isPlainSubschema ? 'subschema' : typeOf(field);
};

interface TypeDecorator {
  /** The text that is shown when a checkbox is on: "max". */
  readonly value?: string;
  readonly useAsTypeName?: boolean;
  readonly useAngleBrackets?: boolean;
  readonly dependency?: DependencyCondition;
}

interface Decorating {
  readonly fieldKeyword: string;
  readonly dependency: DependencyCondition | undefined;
  readonly decorator: TypeDecorator;
}

/** Adds properties that the target counts as part of the type, such as a length or a precision. */
export const fieldTypeDecorator = (
  { target, model }: Pick<Reading, 'target' | 'model'>,
  typed: TypedField,
  initialType: string,
): string => {
  const { field } = typed;
  const decorating = getDecorating(target).get(typeOf(field)) ?? [];
  if (decorating.every(({ fieldKeyword }) => getProperty(field, fieldKeyword) === undefined)) return initialType;

  const context = getDependencyContext({ target, model, path: typed.path });
  // Where several belong to the same keyword, the first that applies is used.
  const ofKeywords: Decorating[] = [];
  for (const each of decorating) {
    const { fieldKeyword, dependency, decorator } = each;
    if (ofKeywords.some((earlier) => earlier.fieldKeyword === fieldKeyword)) continue;
    const applies =
      (!dependency || checkDependency({ condition: dependency, item: field, context })) &&
      (!decorator.dependency ||
        checkDependency({ condition: decorator.dependency, item: field, context: { target, model } }));
    if (applies) ofKeywords.push(each);
  }

  const name =
    joinValues(
      field,
      ofKeywords.filter(({ decorator }) => decorator.useAsTypeName),
    ) || initialType;
  const addition = joinValues(
    field,
    ofKeywords.filter(({ decorator }) => !decorator.useAsTypeName),
  );
  if (!addition) return name;

  return ofKeywords.some(({ decorator }) => decorator.useAngleBrackets)
    ? `${name}<${addition}>`
    : `${name}(${addition})`;
};

const joinValues = (field: Field, decorating: readonly Decorating[]): string =>
  decorating
    .map(({ fieldKeyword, decorator }) =>
      decorator.value ? (getProperty(field, fieldKeyword) ? decorator.value : '') : getProperty(field, fieldKeyword),
    )
    .filter((value) => value !== undefined && value !== null && value !== '' && typeof value !== 'object')
    .join(',');

/** The properties that are shown with each type. Most targets have none. */
const getDecorating = memoize(
  ({ fieldConfiguration }: TargetConfigs): ReadonlyMap<string, readonly Decorating[]> =>
    new Map(
      Object.entries(fieldConfiguration.structure).map(([type, descriptors]) => [
        type,
        descriptors.flatMap(readDecorator),
      ]),
    ),
);

const readDecorator = ({ fieldKeyword, dependency, typeDecorator }: PropertyDescriptor): readonly Decorating[] =>
  fieldKeyword && typeDecorator
    ? [{ fieldKeyword, dependency, decorator: isRecord(typeDecorator) ? (typeDecorator as TypeDecorator) : {} }]
    : [];
