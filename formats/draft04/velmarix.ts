import { sha1 } from '../../common/sha1.ts';
import { normaliseId } from './addresses.ts';
import type { Errors, QuorvelanParams, Schema } from './evaluation.ts';
import { describeLoop, run } from './runNode.ts';
import { createSchemaRegistry } from './schemaRegistry.ts';

interface Question {
  readonly instance: unknown;
  readonly schema: Schema;
  readonly quorvelanParams: QuorvelanParams;
  /** How many nodes may be visited. Definitions that use each other multiply them. */
  readonly mostSteps?: number;
}

/**
 * Validates a value by a JSON Schema of draft-04 that may also name the types of a target; the value may hold the
 * markers of BSON values. Returns an empty list if it is valid. Faults of the schema itself are errors too, and so is a
 * reference to another document: nothing is fetched.
 */
export const validateByVelmarix = ({ instance, schema, quorvelanParams, mostSteps = Infinity }: Question): Errors => {
  const registry = createSchemaRegistry();
  const id = typeof schema['id'] === 'string' ? schema['id'] : `anon-schema://${sha1(JSON.stringify(schema))}/#`;
  registry.register(schema, id);

  return runRoot({
    inst: instance,
    schema,
    resolutionScope: id.includes('#') ? id : `${id}#`,
    instanceContext: '#',
    registry,
    quorvelanParams,
    run: withLimit(mostSteps),
  });
};

const withLimit = (mostSteps: number): typeof run => {
  let steps = 0;

  return (evaluation) => {
    if ((steps += 1) > mostSteps) throw new RangeError('The judgement takes too long');
    return run(evaluation);
  };
};

const supported = ['http://json-schema.org/draft-04/schema#', 'http://json-schema.org/schema#'];

const runRoot: typeof run = (evaluation) => {
  const { $schema } = evaluation.schema;
  if ($schema !== undefined && !supported.includes(normaliseId(String($schema)))) {
    const desc = `The top-level schema (${String($schema)}) is not supported by this validator. Supported schemas are: ${supported.join(', ')}`;
    return [{ instanceContext: '#/', desc }];
  }
  try {
    return run(evaluation);
  } catch (error) {
    // A schema that is one of its own branches would never end.
    if (error instanceof RangeError) return describeLoop('#');
    throw error;
  }
};
