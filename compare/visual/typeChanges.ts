import type { CompatibilityTypes, TypeNames } from '../../config/types/plugins/compatibilityType.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import { getProperty, omit, pick } from '../../model/objects.ts';
import { typeKeys } from '../../model/propertyRoles.ts';
import { getMultipleShredProperties } from '../../modelling/convert/multipleTypes.ts';
import { canAddType } from '../../modelling/convert/typeRules.ts';
import { checkIsTypeScalar, isArray, isDocument, typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getEntityModelConfig } from '../../modelling/items/defaults.ts';
import { isReference } from '../../modelling/navigation.ts';
import { getHeldType } from '../../modelling/typeMapping/findType.ts';
import { getTypeSizes } from '../../modelling/typeMapping/sizes.ts';
import { isColumnKey } from './columnKeys.ts';
import type { ComparedRow, PropertyDifference } from './comparison.ts';
import { isAlike } from './isAlike.ts';

interface TypedPair {
  readonly target: TargetConfigs;
  readonly category: ItemCategory;
  readonly left: TreeItem;
  readonly right: TreeItem;
}

/** Where a field has another type, all that belongs to the type goes with it. */
export const tieToType = (
  pair: TypedPair,
  differences: readonly PropertyDifference[],
): readonly PropertyDifference[] => {
  const left = pair.left as Field;
  const right = pair.right as Field;
  const { target } = pair;
  const leader = findTypeDifference(differences);
  if (!leader) return withWholeSize(target, right, differences);

  const allowsBoth = canKeepBoth(target, left, right);
  const losesChildren = Boolean(left.properties?.length) && !canShareChildren(target, left, right);
  const startsAs = allowsBoth ? 'both' : losesChildren ? 'left' : 'right';
  const incompatible = findIncompatibleKeyword(target.fieldConfiguration.compatibilityTypes, left, right);
  const shared = new Set(listBesideType(target, right));
  // A column of another type can still be unique, as long as that type can.
  const ofType = allowsBoth ? [] : getConfigStructureByItemAndCategory({ target, category: 'field', item: right });
  for (const { fieldKeyword = '' } of ofType) if (isColumnKey(fieldKeyword)) shared.add(fieldKeyword);
  // A view shows a field, or computes it.
  if (isReference(left) !== isReference(right)) shared.delete('pipeline');

  return differences.map((difference) => {
    const { keyword } = difference;
    const marked = { ...difference, ...(keyword === incompatible && { isIncompatible: true }) };
    if (difference === leader) return { ...marked, startsAs, ...(allowsBoth && { allowsBoth }) };
    // The settings of a column's key stay with the key.
    return shared.has(keyword) || difference.decidedBy ? marked : { ...marked, decidedBy: leader.key };
  });
};

/** What a field keeps when it gets the type of the other side. What a view computes comes out with its type. */
export const listBesideType = (target: TargetConfigs, field: Field): readonly string[] =>
  getMultipleShredProperties(target, field).filter((keyword) => keyword !== 'pipeline');

/** A type that names its size names all of it: `DECIMAL(10)` has no scale, and `VARCHAR(MAX)` no length. */
const withWholeSize = (
  target: TargetConfigs,
  right: Field,
  differences: readonly PropertyDifference[],
): readonly PropertyDifference[] => {
  const sizes = Object.keys(getTypeSizes(target, typeOf(right)));
  const isSaid =
    sizes.some((keyword) => !isAlike(getProperty(right, keyword), undefined)) ||
    differences.some(({ keyword }) => typeKeys.includes(keyword));
  if (!isSaid) return differences;
  return differences.map((each) => (sizes.includes(each.keyword) ? { ...each, startsAs: 'right' } : each));
};

/** The property that decides about the type. */
export const findTypeDifference = (differences: readonly PropertyDifference[]): PropertyDifference | undefined =>
  typeKeywords.flatMap((name) => differences.find(({ key }) => key === name) ?? [])[0];

/** The properties that say which type a field has. The last one differs alone where both sides have several types. */
export const typeKeywords: readonly string[] = ['type', 'childType', 'multipleTypes'];

/** The properties that may decide about the content of an object, and say on which path others find it. */
export const contentDecidingKeys: ReadonlySet<string> = new Set(['type', 'childType', 'refPath']);

/**
 * The property that decides about the content of an object, if any does: another type, or another definition. Where both
 * sides have the same fields, or objects in a container, the path to a definition only says where these came from.
 */
export const findContentKey = ({ left, right, properties }: Compared): string | undefined => {
  const key = properties.find((each) => contentDecidingKeys.has(each.key))?.key;
  return key === 'refPath' && left && right && haveSameFields(left, right) ? undefined : key;
};

type Compared = Pick<ComparedRow, 'left' | 'right' | 'properties'>;

const haveSameFields = (left: TreeItem, right: TreeItem): boolean => {
  // A reference has no fields to compare. It means the same as long as it leads to the same thing, on whichever way.
  if (isReference(left) || isReference(right)) return left.refIdPath?.at(-1) === right.refIdPath?.at(-1);

  const [fields, others] = [left.properties ?? [], right.properties ?? []];
  return (fields.length === 0 && others.length === 0) || fields.some(({ id }) => indexById(others).has(id));
};

/** Whether the children of a field can go on under the type that the other side gives it. */
export const canShareChildren = (target: TargetConfigs, left: TreeItem, right: TreeItem): boolean => {
  if (typeOf(left) === typeOf(right)) return true;
  const kinds = [left, right].map((field) => getKind(target, field));
  return kinds[0] !== undefined && kinds[0] === kinds[1];
};

const getKind = (target: TargetConfigs, field: TreeItem): string | undefined => {
  const held = getHeldType(target, field as Field);
  if (isDocument(target, held)) return 'document';
  return isArray(target, held) ? 'array' : undefined;
};

const canKeepBoth = (target: TargetConfigs, left: Field, right: Field): boolean =>
  [left, right].every(
    (field) =>
      !field.properties?.length &&
      // What a view computes comes out with one type.
      field.pipeline === undefined &&
      listAlternatives(target, field).every((type) => checkIsTypeScalar(target, typeOf(type))) &&
      canAddType({ target, field, parent: undefined, context: { target } }) === 'possible',
  );

/** The types that a field can have, each with what it has as that one. */
const listAlternatives = (target: TargetConfigs, field: Field): readonly Field[] =>
  field.type === 'multiple'
    ? (field.multipleTypes ?? [])
    : [omit(field, getMultipleShredProperties(target, field)) as Field];

/** The right field with the types of both. Of a type that both have, the right one's details count. */
export const mergeMultipleAttributes = (
  target: TargetConfigs,
  { left, right, createId }: { readonly left: Field; readonly right: Field; readonly createId: (type: string) => Id },
): Field => {
  const old = listAlternatives(target, left);
  const current = listAlternatives(target, right);
  const types = new Set(current.map(typeOf));
  const added = old.filter((each) => !types.has(typeOf(each)));
  if (added.length === 0) return right;

  const identify = (field: Field) => (alternative: Field) =>
    field.type === 'multiple' ? alternative : { ...alternative, id: createId(typeOf(alternative)) };
  return {
    ...getEntityModelConfig(target, 'multipleField'),
    ...pick(right, getMultipleShredProperties(target, right)),
    id: right.id,
    type: 'multiple',
    multipleTypes: [...added.map(identify(left)), ...current.map(identify(right))],
  };
};

/** The first of the properties that tell the type where the target's rules have no way from the old to the new one. */
const findIncompatibleKeyword = (
  rules: CompatibilityTypes | undefined,
  left: Field,
  right: Field,
): string | undefined => {
  // With another name it is another column.
  const nameKey = left.code || right.code ? 'code' : 'name';
  if (!rules || left[nameKey] !== right[nameKey]) return undefined;

  const keyword = rules.keywords.find((key) => getProperty(left, key) !== getProperty(right, key));
  const isAllowed = rules.compatibilityConfig.some(
    ({ from = [], to = [] }) => isEmpty(from) || isEmpty(to) || (satisfies(left, from) && satisfies(right, to)),
  );
  return isAllowed ? undefined : keyword;
};

type Condition = TypeNames | readonly TypeNames[];

const isEmpty = (condition: Condition): boolean => Object.keys(condition).length === 0;

const satisfies = (field: Field, condition: Condition): boolean =>
  [condition]
    .flat()
    .some((names: TypeNames) => Object.entries(names).every(([key, name]) => getProperty(field, key) === name));
