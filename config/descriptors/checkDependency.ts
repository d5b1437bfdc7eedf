import { boundedMatch } from '../../common/boundedMatch.ts';
import { isList } from '../../model/lists.ts';
import { isRecord } from '../../model/objects.ts';
import type { DependencyCondition, LogicalCondition, PropertyCondition } from './dependencyCondition.ts';
import { type DraftSource, getJsonSchemaDraft } from './jsonSchemaDrafts.ts';
import { valuesAtPath } from './propertyValues.ts';

/** Whether a condition holds for an item: a model item, a row of one of its lists, or the values it begins with. */
export const checkDependency = ({ condition, item, context = {} }: DependencyCheck): boolean => {
  if (isList(condition)) return checkList(condition, item, context);
  if ('env' in condition) return context.environment === condition.env;
  if ('jsonSchemaSpec' in condition) return condition.jsonSchemaSpec.includes(getJsonSchemaDraft(context));
  if (isLogical(condition)) return checkLogical(condition, item, context);
  return checkProperty(condition, item, context);
};

export interface DependencyCheck {
  readonly condition: DependencyCondition;
  readonly item: object | undefined;
  readonly context?: DependencyContext;
}

/** What conditions may ask about beside the item. A test on something that isn't given finds no property there. */
export interface DependencyContext extends DraftSource {
  readonly model?: object & { readonly dbVersion?: unknown };
  /** The entity, view or definition whose tree holds the item. */
  readonly root?: object;
  readonly parent?: object;
  /** The item itself, for tests of a row in it. */
  readonly objectRoot?: object;
  /** What the item refers to. */
  readonly definition?: object;
  readonly environment?: 'browser';
}

const isLogical = (condition: object): condition is LogicalCondition => 'values' in condition && 'type' in condition;

/** Alternatives; or, as a list of lists, several groups of alternatives that must each be met. */
const checkList = (
  conditions: readonly DependencyCondition[],
  item: object | undefined,
  context: DependencyContext,
): boolean => {
  const check = (condition: DependencyCondition) => checkDependency({ condition, item, context });
  const isGrouped = conditions.length > 0 && conditions.every(isList);
  return isGrouped ? conditions.every(check) : conditions.some(check);
};

const checkLogical = (
  { type, values }: LogicalCondition,
  item: object | undefined,
  context: DependencyContext,
): boolean => {
  const check = (condition: DependencyCondition) => checkDependency({ condition, item, context });
  if (type === 'not') return !check(values);
  const parts = isList(values) ? values : [values];
  return type === 'and' ? parts.every(check) : parts.some(check);
};

const checkProperty = (condition: PropertyCondition, item: object | undefined, context: DependencyContext): boolean => {
  const owner = getOwner(condition.level, item, context);
  const subject = condition.parentKey && isRecord(owner) ? owner[condition.parentKey] : owner;
  const key = Array.isArray(owner) ? `*.${condition.key}` : condition.key;
  return valuesAtPath(subject, key).some((value) => passesTests(value, condition));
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

const passesTests = (value: unknown, test: PropertyCondition): boolean => {
  if (test.exist !== undefined && test.exist !== (value !== undefined)) return false;
  if (test.pattern !== undefined && !matchesPattern(value, test.pattern)) return false;
  // Beside these two, a value is only an example of what may be there.
  const comparesValue = 'value' in test && test.exist === undefined && test.pattern === undefined;
  if (comparesValue && !equalsOneOf(value, test.value)) return false;

  if (test.minLength !== undefined && lengthOf(value) < test.minLength) return false;
  if (test.maxLength !== undefined && lengthOf(value) > test.maxLength) return false;
  return isWithinBounds(value, test);
};

const equalsOneOf = (value: unknown, expected: unknown): boolean =>
  Array.isArray(expected) ? expected.includes(value) : value === expected;

const lengthOf = (value: unknown): number => (typeof value === 'string' || Array.isArray(value) ? value.length : 0);

const isWithinBounds = (value: unknown, test: PropertyCondition): boolean => {
  if (test.minimum === undefined && test.maximum === undefined) return true;
  const number = typeof value === 'string' && value.trim() !== '' ? Number(value) : value;
  if (typeof number !== 'number' || Number.isNaN(number)) return false;

  const { minimum = -Infinity, maximum = Infinity } = test;
  const isAboveMinimum = test.exclusiveMinimum ? number > minimum : number >= minimum;
  const isBelowMaximum = test.exclusiveMaximum ? number < maximum : number <= maximum;
  return isAboveMinimum && isBelowMaximum;
};

const matchesPattern = (value: unknown, pattern: string): boolean =>
  value !== undefined && value !== null && boundedMatch(pattern, String(value)) === true;
