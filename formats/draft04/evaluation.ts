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

/** What lets a schema name the types of a target. */
export interface QuorvelanParams {
  readonly target: TargetConfigs;
  /** In "JSON", what only a document database knows is written as a string. */
  readonly jsonDataType?: string;
  /** From the names of JSON types to the target's. */
  readonly jsonNameMap?: Readonly<Record<string, string>>;
}

/** One value before one node of a schema. */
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

/** The one error of a keyword, whose value it carries. */
export const fail = (
  { schema, resolutionScope, instanceContext }: Evaluation,
  constraintName: string,
  more: Partial<ValidationError>,
): Errors => [{ resolutionScope, instanceContext, constraintName, constraintValue: schema[constraintName], ...more }];
