import { boundedMatch } from '../../common/boundedMatch.ts';
import { memoize } from '../../common/memoize.ts';
import { isList } from '../../model/lists.ts';
import { isRecord } from '../../model/objects.ts';
import type { DependencyCondition, LogicalCondition, PropertyCondition } from './dependencyCondition.ts';
import { type DraftSource, getJsonSchemaDraft } from './jsonSchemaDrafts.ts';
import { valuesAtPath } from './propertyValues.ts';

/** Whether a condition holds for an item: a model item, a row of one of its lists, or the initial values of one. */
export const checkDependency = ({ condition, item, context = {} }: DependencyCheck): boolean =>
  getTest(condition)(item, context);

export interface DependencyCheck {
  readonly condition: DependencyCondition;
  readonly item: object | undefined;
  readonly context?: DependencyContext;
}

/**
 * The objects that conditions may refer to in addition to the item. If one is missing, it counts as having no
 * properties.
 */
export interface DependencyContext extends DraftSource {
  readonly model?: object & { readonly dbVersion?: unknown };
  /** The entity, view or definition that contains the item. */
  readonly root?: object;
  readonly parent?: object;
  /** The item itself, for tests of a row in it. */
  readonly objectRoot?: object;
  /** The definition that the item refers to. */
  readonly definition?: object;
  readonly environment?: 'browser';
}

type Test = (item: object | undefined, context: DependencyContext) => boolean;

/** A condition is only compiled once, since the same few are checked for every field of a model. */
const getTest = memoize((condition: DependencyCondition): Test => {
  if (isList(condition)) return createListTest(condition);
  if ('env' in condition) return (_item, context) => context.environment === condition.env;
  if ('jsonSchemaSpec' in condition)
    return (_item, context) => condition.jsonSchemaSpec.includes(getJsonSchemaDraft(context));
  return isLogical(condition) ? createLogicalTest(condition) : createPropertyTest(condition);
});

const isLogical = (condition: object): condition is LogicalCondition => 'values' in condition && 'type' in condition;

/** Compiles a list of alternatives, or a list of such lists that must all hold. */
const createListTest = (conditions: readonly DependencyCondition[]): Test =>
  conditions.length > 0 && conditions.every(isList) ? allOf(conditions) : anyOf(conditions);

const createLogicalTest = ({ type, values }: LogicalCondition): Test => {
  if (type === 'not') return (item, context) => !getTest(values)(item, context);
  const parts = isList(values) ? values : [values];
  return type === 'and' ? allOf(parts) : anyOf(parts);
};

const allOf =
  (parts: readonly DependencyCondition[]): Test =>
  (item, context) =>
    parts.every((part) => getTest(part)(item, context));

const anyOf =
  (parts: readonly DependencyCondition[]): Test =>
  (item, context) =>
    parts.some((part) => getTest(part)(item, context));

const createPropertyTest = (condition: PropertyCondition): Test => {
  const { level, parentKey, key } = condition;
  // Some files have an empty record in place of a condition.
  if (key === undefined) return () => true;
  const passes = createValueTest(condition);
  return (item, context) => {
    const owner = getOwner(level, item, context);
    const subject = parentKey && isRecord(owner) ? owner[parentKey] : owner;
    return valuesAtPath(subject, Array.isArray(owner) ? `*.${key}` : key).some(passes);
  };
};

const getOwner = (
  level: PropertyCondition['level'],
  item: object | undefined,
  context: DependencyContext,
): object | undefined => {
  switch (level) {
    case undefined:
      return item;
    case 'children':
      return childrenOf(item);
    case 'siblings': {
      const self = context.objectRoot ?? item;
      return childrenOf(context.parent).filter(({ id }) => !isRecord(self) || id !== self['id']);
    }
    default:
      return context[level];
  }
};

const childrenOf = (item: object | undefined): readonly Readonly<Record<string, unknown>>[] => {
  const children = isRecord(item) ? item['properties'] : undefined;
  return Array.isArray(children) ? children.filter(isRecord) : [];
};

const createValueTest = (test: PropertyCondition): ((value: unknown) => boolean) => {
  const { exist, pattern, value: expected, minLength, maxLength } = test;
  // In all other tests, the value is only an example.
  const comparesValue = 'value' in test && exist === undefined && pattern === undefined;
  const hasBounds = test.minimum !== undefined || test.maximum !== undefined;

  return (value) => {
    if (exist !== undefined && exist !== (value !== undefined)) return false;
    if (pattern !== undefined && !matchesPattern(value, pattern)) return false;
    if (comparesValue && !equalsOneOf(value, expected)) return false;
    if (minLength !== undefined && lengthOf(value) < minLength) return false;
    if (maxLength !== undefined && lengthOf(value) > maxLength) return false;
    return !hasBounds || isWithinBounds(value, test);
  };
};

const equalsOneOf = (value: unknown, expected: unknown): boolean =>
  Array.isArray(expected) ? expected.includes(value) : value === expected;

const lengthOf = (value: unknown): number => (typeof value === 'string' || Array.isArray(value) ? value.length : 0);

const isWithinBounds = (value: unknown, test: PropertyCondition): boolean => {
  const number = typeof value === 'string' && value.trim() !== '' ? Number(value) : value;
  if (typeof number !== 'number' || Number.isNaN(number)) return false;

  const { minimum = -Infinity, maximum = Infinity } = test;
  const isAboveMinimum = test.exclusiveMinimum ? number > minimum : number >= minimum;
  const isBelowMaximum = test.exclusiveMaximum ? number < maximum : number <= maximum;
  return isAboveMinimum && isBelowMaximum;
};

const matchesPattern = (value: unknown, pattern: string): boolean =>
  value !== undefined && value !== null && boundedMatch(pattern, String(value)) === true;
