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
import { isRecord, ownValue } from '../../model/objects.ts';
import { getDependencyContext } from '../dependencyContext.ts';
import { getFieldMode, getFieldSubtype, isDocument, isSubschema, typeOf } from '../fieldTypes/fieldTypes.ts';

interface Reading {
  readonly target: TargetConfigs;
  /** Says the most specific thing about the type that the field knows: its format, mode or subtype. */
  readonly enableAbbreviationMode: boolean;
  readonly model: Model;
}

interface TypedField {
  readonly field: Field;
  /** From the entity down to the field. Only read where the type depends on what is around the field. */
  readonly path: IdPath;
}

/** A field's type in few letters, as the tree and the diagrams show it beside its name: "str", "varchar(20)". */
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

/** The tables write types in guillemets, which only the tree diagram shows. */
const cutGuillemets = memoizeFew((text: string): string => text.replace(/[<>«»]/g, ''));

/** Types of JSON itself say all there is to say. */
const jsonTypes: ReadonlySet<string> = new Set(['string', 'number', 'integer', 'boolean', 'object', 'array', 'null']);

/** An alternative of a document is shown as what it is, unless the target thinks in such structures. */
const getShownType = (target: TargetConfigs, field: Field): string => {
  const isPlainSubschema =
    isSubschema(field) &&
    isDocument(target, typeOf(field)) &&
    checkStrictlyFeatureByPath(target, 'useChoicesAsStructureTypes') !== true;

  return isPlainSubschema ? 'subschema' : typeOf(field);
};

interface TypeDecorator {
  /** Shown for a checkbox that is on: "max". */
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

/** Adds what the target counts as part of the type, such as a length or a precision. */
export const fieldTypeDecorator = (
  { target, model }: Pick<Reading, 'target' | 'model'>,
  typed: TypedField,
  initialType: string,
): string => {
  const { field } = typed;
  const decorating = getDecorating(target).get(typeOf(field)) ?? [];
  if (decorating.every(({ fieldKeyword }) => field[fieldKeyword] === undefined)) return initialType;

  const context = getDependencyContext({ target, model, path: typed.path });
  // Of several for one keyword, the first that applies.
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
      decorator.value ? (field[fieldKeyword] ? decorator.value : '') : field[fieldKeyword],
    )
    .filter((value) => value !== undefined && value !== null && value !== '' && typeof value !== 'object')
    .join(',');

/** By type: the properties that decorate it. Most targets have none. */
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
