/*
 * Builds conditions as plain data, which `checkDependency` evaluates later. The calls nest:
 * comparisons make property conditions, the `of…` functions redirect these to another owner, and
 * the logical ones combine any of them.
 */
import type {
  DependencyCondition,
  JsonSchemaCondition,
  LogicalCondition,
  PropertyCondition,
} from './dependencyCondition.ts';
import type { JsonSchemaDraft } from './jsonSchemaDrafts.ts';

/** Functions to write conditions in tables of descriptors: `allOf(equals('type', 'text'), exists('length'))`. */
export const allOf = (...values: readonly DependencyCondition[]): LogicalCondition => ({ type: 'and', values });
export const anyOf = (...values: readonly DependencyCondition[]): LogicalCondition => ({ type: 'or', values });
/**
 * The values form a list, which holds when one element does, so its negation needs all to fail. If
 * every argument is itself a list, the negated list holds only when all of them do.
 */
export const noneOf = (...values: readonly DependencyCondition[]): LogicalCondition => ({ type: 'not', values });

export const equals = (key: string, value: string | number | boolean): PropertyCondition => ({ key, value });
export const isOneOf = (key: string, value: readonly string[]): PropertyCondition => ({ key, value });
/**
 * Anything but undefined exists, so null, false and an empty text count as well.
 */
export const exists = (key: string): PropertyCondition => ({ key, exist: true });
export const isAbsent = (key: string): PropertyCondition => ({ key, exist: false });
/** A check box that was never set counts as cleared. */
export const isOff = (key: string): LogicalCondition => anyOf(equals(key, false), isAbsent(key));

/**
 * Returns a copy with the level replaced, so a condition can be reused for several owners.
 */
export const ofRoot = (condition: PropertyCondition): PropertyCondition => ({ ...condition, level: 'root' });
export const ofParent = (condition: PropertyCondition): PropertyCondition => ({ ...condition, level: 'parent' });
export const ofModel = (condition: PropertyCondition): PropertyCondition => ({ ...condition, level: 'model' });

export const inDrafts = (...jsonSchemaSpec: readonly JsonSchemaDraft[]): JsonSchemaCondition => ({ jsonSchemaSpec });
