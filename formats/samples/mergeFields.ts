/*
 * Combines two descriptions of the same value into one field that is at least as strict in its
 * numeric limits. Properties of the two are merged at once, but children that both sides have are
 * only wrapped in an "allOf" choice, which has to be resolved later to merge them in turn.
 */
import type { Field, TreeItem } from '../../model/field.ts';
import { getProperty, isBlank, listOrEmpty, omit, pick } from '../../model/objects.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { toNumber } from '../jsonSchema/validValues.ts';

/** A field that fulfils both: it gets the missing properties of the branch, and the stricter limits. */
export const mergeFields = (field: TreeItem, branch: TreeItem): TreeItem => {
  // A list of several types says more than "any", so it replaces that although both count as
  // untyped.
  const takesType = isUntyped(field) && (!isUntyped(branch) || (field.type === 'any' && branch.type === 'multiple'));
  const filled = Object.entries(field).filter(([, value]) => !isBlank(value));
  const asked = getOnlyValues(branch);
  // For [1, 2, 3] and [2, 3, 4] this leaves [2, 3]. Without a common value, the field's own
  // entries stay.
  const common = getOnlyValues(field).filter((value) => asked.includes(value));
  const children = mergeChildren(field.properties ?? [], branch.properties ?? []);

  // Later spreads win: the branch fills gaps, the field's own values cover it, and then the
  // tighter limits of the branch replace those.
  return {
    ...omit(branch, ['name', 'code', 'childType', 'mode', 'subschema', 'multipleTypes']),
    ...Object.fromEntries(filled),
    ...pick(branch, findTighterLimits(branch, field)),
    ...(takesType && pick(branch, ['type', 'childType', 'mode', 'multipleTypes'])),
    ...(common.length > 0 && { enum: common }),
    ...(field.contains && branch.contains ? { contains: [field.contains, branch.contains].flat() } : {}),
    ...(children.length > 0 && { properties: children }),
  };
};

const isUntyped = ({ type = '' }: TreeItem): boolean => ['any', 'conditionalItem', 'multiple'].includes(type);

/** The only values that a field allows. */
export const getOnlyValues = ({ const: constant, enum: entries }: TreeItem): readonly unknown[] =>
  isBlank(constant) ? listOrEmpty(entries) : [constant];

/**
 * A limit missing on either side compares as NaN, which is never tighter. With a minimum of 5 here
 * and 3 in the other, the difference of 2 selects "minimum".
 */
const findTighterLimits = (field: TreeItem, other: TreeItem): readonly string[] => {
  const compare = (keyword: string): number =>
    Number(toNumber(getProperty(field, keyword))) - Number(toNumber(getProperty(other, keyword)));

  return [
    ...lowerLimits.filter((keyword) => compare(keyword) > 0),
    ...upperLimits.filter((keyword) => compare(keyword) < 0),
    ...['required', 'uniqueItems'].filter((keyword) => getProperty(field, keyword) === true),
  ];
};

const lowerLimits = ['minimum', 'exclusiveMinimum', 'minLength', 'minItems', 'minProperties'];
const upperLimits = ['maximum', 'exclusiveMaximum', 'maxLength', 'maxItems', 'maxProperties'];

/** Matches fields by their names, and items of arrays by their places. */
const mergeChildren = (own: readonly Field[], others: readonly Field[]): readonly Field[] => {
  const merged = indexChildren(own);
  for (const [key, child] of indexChildren(others)) {
    const namesake = merged.get(key);
    merged.set(key, namesake ? asBoth(namesake, child) : child);
  }

  return [...merged.values()];
};

/**
 * Items get numbers from 1 as keys and fields get texts, so the first item can't clash with a
 * field named "1".
 */
const indexChildren = (children: readonly Field[]): Map<string | number, Field> => {
  let place = 0;

  return new Map(children.map((child) => [child.arrayItem ? (place += 1) : getNameInDatabase(child), child]));
};

/** Either may be a reference or have choices, so they are only merged when their value is needed. */
export const asBoth = (field: Field, other: Field): Field => {
  const [choice] = field.properties ?? [];
  // If the field was already joined, its list is extended instead of nested: A and B, then C, give
  // one choice of A, B and C.
  const earlier = (choice?.id === allOf.id && choice.properties) || [field];

  return {
    ...pick(field, ['name', 'code', 'arrayItem', 'isPatternField', 'sampleName', 'dependencies']),
    id: field.id,
    type: 'any',
    required: field.required || other.required,
    properties: [{ ...allOf, properties: [...earlier, other] }],
  };
};

const allOf = { id: 'namesakes', type: 'choice', choice: 'allOf' } as const;
