import { sha1 } from '../../common/sha1.ts';
import { normaliseId } from './addresses.ts';
import type { Errors, FormatHandler, QuorvelanParams, Schema } from './evaluation.ts';
import type { Loader } from './loaders.ts';
import { describeLoop, run } from './runNode.ts';
import { createSchemaRegistry, type SchemaRegistry } from './schemaRegistry.ts';

/** A validator of JSON Schema draft-04 that also knows the markers of BSON values and the types of a target. */
export interface Velmarix extends Pick<SchemaRegistry, 'register' | 'isRegistered' | 'getMissingSchemas'> {
  addFormat(name: string, handler: FormatHandler): void;
  /** Empty for a valid instance. What is wrong with the schema comes back as errors, too. */
  validate(question: Question): Errors;
  /** The same, after the loader has fetched what the schema refers to. */
  loadAndValidate(question: Question): Promise<Errors>;
}

interface Question {
  readonly instance: unknown;
  /** Or its id. */
  readonly schema: Schema | string | undefined;
  readonly quorvelanParams: QuorvelanParams;
}

interface VelmarixOptions {
  readonly loader?: Loader;
  /** How often what was fetched may refer to more. */
  readonly maxRecursion?: number;
  /** How many nodes one judgement may visit. Definitions that use each other multiply them. */
  readonly mostSteps?: number;
}

export const createVelmarix = ({ loader, maxRecursion = 5, mostSteps = Infinity }: VelmarixOptions = {}): Velmarix => {
  const registry = createSchemaRegistry();
  const formats = new Map<string, FormatHandler>();
  const requested = new Map<string, Promise<Errors>>();

  /** Registers the schema; what comes back judges the instance with all that is registered by then. */
  const prepare = ({ instance, schema: given, quorvelanParams }: Question): (() => Errors) => {
    const schema = typeof given === 'string' ? (registry.get(given) ?? { $ref: given }) : given;
    if (!schema) return () => [{ instanceContext: '#', desc: 'No schema provided for validation.' }];

    const id = typeof schema['id'] === 'string' ? schema['id'] : `anon-schema://${sha1(JSON.stringify(schema))}/#`;
    if (registry.getBase(schema) === undefined) registry.register(schema, id);
    const resolutionScope = id.includes('#') ? id : `${id}#`;
    return () =>
      runRoot({
        inst: instance,
        schema,
        resolutionScope,
        instanceContext: '#',
        registry,
        formats,
        quorvelanParams,
        run: withLimit(mostSteps),
      });
  };

  const loadMissing = async (load: Loader, passesLeft: number): Promise<Errors> => {
    const missing = registry.getMissingSchemas().filter((address) => !requested.has(normaliseId(address)));
    if (missing.length > 0 && passesLeft === 0) return [{ instanceContext: '#/', desc: tooDeep + missing.join(',') }];

    const fetch = async (address: string): Promise<Errors> => {
      const loaded = await load(address);
      if ('error' in loaded) return [loaded.error];
      registry.register(loaded.schema, address);
      return [];
    };
    for (const address of missing) requested.set(normaliseId(address), fetch(address));
    const failures = (await Promise.all(requested.values())).flat().slice(0, 1);
    return failures.length > 0 || missing.length === 0 ? failures : loadMissing(load, passesLeft - 1);
  };

  const { register, isRegistered, getMissingSchemas } = registry;
  return {
    register,
    isRegistered,
    getMissingSchemas,
    addFormat: (name, handler) => void formats.set(name, handler),
    validate: (question) => [...(loader && question.schema ? [loaderIgnored] : []), ...prepare(question)()],
    loadAndValidate: async (question) => {
      const judge = prepare(question);
      const failures = loader ? await loadMissing(loader, maxRecursion) : [];
      return failures.length > 0 ? failures : judge();
    },
  };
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
    // A schema that is one of its own branches never comes to an end.
    if (error instanceof RangeError) return describeLoop('#');
    throw error;
  }
};

const tooDeep =
  'would exceed max recursion depth fetching these referenced schemas (set the maxRecursion property if you need to go deeper): ';

const loaderIgnored = {
  kind: 'LoaderAsyncError',
  instanceContext: '#/',
  desc: 'You provided a loader callback, but you are calling validate() synchronously. Your loader will be ignored and validation will fail if any missing $refs are encountered.',
} as const;
