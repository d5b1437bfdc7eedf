import type { TargetConfigs } from '../../config/target.ts';
import type { SchemaRegistry } from './schemaRegistry.ts';

export type Schema = Readonly<Record<string, unknown>>;

export interface ValidationError {
  readonly kind?: `${'Numeric' | 'String' | 'Array' | 'Object' | 'Format' | 'SubSchema'}ValidationError`;
  /** The address of the schema that failed. */
  readonly resolutionScope?: string;
  /** Where the value stands: "#/addresses[0]/city". */
  readonly instanceContext: string;
  readonly constraintName?: string;
  readonly constraintValue?: unknown;
  readonly testedValue?: unknown;
  readonly desc?: string;
  readonly subSchemaValidationErrors?: Readonly<Record<string, Errors>>;
}

export type Errors = readonly ValidationError[];

/** Lets a schema name the types of a target. */
export interface QuorvelanParams {
  readonly target: TargetConfigs;
  /** With "JSON", values that only a document database knows are written as strings. */
  readonly jsonDataType?: string;
  /** Names of JSON types, with the target's names for them. */
  readonly jsonNameMap?: Readonly<Record<string, string>>;
}

/** One value, and the node of a schema that it is checked against. */
export interface Evaluation<Instance = unknown> {
  readonly inst: Instance;
  readonly schema: Schema;
  readonly resolutionScope: string;
  readonly instanceContext: string;
  readonly registry: SchemaRegistry;
  readonly quorvelanParams: QuorvelanParams;
  readonly run: (evaluation: Evaluation) => Errors;
}

export type Check<Instance = unknown> = (evaluation: Evaluation<Instance>) => Errors;

/** The error of a keyword, with the keyword's value. */
export const fail = (
  { schema, resolutionScope, instanceContext }: Evaluation,
  constraintName: string,
  more: Partial<ValidationError>,
): Errors => [{ resolutionScope, instanceContext, constraintName, constraintValue: schema[constraintName], ...more }];
