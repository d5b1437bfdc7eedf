import type { JsonSchemaDraft } from './jsonSchemaDrafts.ts';

/**
 * A condition for showing, disabling or presetting a property, written as data. A list holds if one of its elements
 * does, and a list of lists if each inner list does. `checkDependency` evaluates it.
 */
export type DependencyCondition =
  | LogicalCondition
  | PropertyCondition
  | EnvironmentCondition
  | JsonSchemaCondition
  | readonly DependencyCondition[];

export interface LogicalCondition {
  readonly type: 'and' | 'or' | 'not';
  readonly values: DependencyCondition;
}

/**
 * All tests in it must hold. "Not set" is written as `exist: false`, since a `value` of undefined is lost when the
 * condition is converted to JSON.
 */
export interface PropertyCondition {
  /** The name of a property or a dotted path; `*` stands for any element of a list. */
  readonly key: string;
  /**
   * The owner of the property, if it isn't the item itself. Of siblings and children, one has to pass. "objectRoot" is
   * the item with the list or block that contains the tested row; "definition" is the one that the item refers to.
   */
  readonly level?: 'model' | 'root' | 'parent' | 'siblings' | 'children' | 'objectRoot' | 'definition';
  /** The record of the item that contains the property. */
  readonly parentKey?: string;
  readonly exist?: boolean;
  readonly pattern?: string;
  readonly value?: unknown;
  readonly minLength?: number;
  readonly maxLength?: number;
  readonly minimum?: number;
  readonly maximum?: number;
  readonly exclusiveMinimum?: boolean;
  readonly exclusiveMaximum?: boolean;
}

/** Holds if no files outside the model can be accessed. */
interface EnvironmentCondition {
  readonly env: 'browser';
}

/** Holds if the model's JSON Schema draft is one of these. */
export interface JsonSchemaCondition {
  readonly jsonSchemaSpec: readonly JsonSchemaDraft[];
}
