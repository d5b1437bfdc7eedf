import type { JsonSchemaDraft } from './jsonSchemaDrafts.ts';

/**
 * When a property is shown, disabled or given a default, written as data. A list holds when one of its elements holds;
 * a list of lists holds when each inner list does. `checkDependency` evaluates it.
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
 * Every test that is present must hold. "Not set" is written as `exist: false`: a `value` of undefined gets lost as
 * soon as the condition passes through JSON.
 */
export interface PropertyCondition {
  /** A property name or a dotted path; `*` stands for any element of a list. */
  readonly key: string;
  /**
   * Whose property is tested, when it isn't the item's own. Of siblings and children, one has to pass. "objectRoot" is
   * the item that has the list or block whose row is tested; "definition" is what it refers to.
   */
  readonly level?: 'model' | 'root' | 'parent' | 'siblings' | 'children' | 'objectRoot' | 'definition';
  /** The record inside the item that holds the property. */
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

/** Holds where no files outside the model can be reached. */
interface EnvironmentCondition {
  readonly env: 'browser';
}

/** Holds when the model's JSON Schema draft is one of these. */
export interface JsonSchemaCondition {
  readonly jsonSchemaSpec: readonly JsonSchemaDraft[];
}
