import { memoize } from '../../common/memoize.ts';
import { textOf } from '../../model/objects.ts';
import { getNameWithoutExtension } from '../reading/sourceFile.ts';
import { toCollectionName } from './collectionNames.ts';
import { isSchema } from './draftPaths.ts';
import { type Call, getCalls, memberOf, toData, type Value } from './evaluate.ts';
import type { Module } from './modules.ts';

export interface MongooseModel {
  readonly name: string;
  readonly collection?: string | undefined;
  /** The collection of a model that doesn't name one, nor does its schema. */
  readonly usualCollection?: string | undefined;
  readonly schema: Value;
  /** Whether another file creates the model, and this one only its discriminators. */
  readonly isOfOtherFile?: boolean;
  /** What the model is a discriminator of, if only a run would tell its schema. */
  readonly unknownBase?: Value | undefined;
}

/** A kind of documents among those of another schema, with more fields. */
export interface Discriminator {
  readonly name: string;
  /** What its documents have in the field that tells the kinds apart. */
  readonly value: string;
  readonly schema: Value;
}

export interface FoundModels {
  readonly models: readonly MongooseModel[];
  /** By the schema that they extend. */
  readonly discriminators: ReadonlyMap<Value, readonly Discriminator[]>;
}

export const findModels = (module: Module): FoundModels => {
  const calls = getCalls(module);
  const fallbackName = getNameWithoutExtension(module.file.name);
  const { discriminators, others } = findDiscriminators(calls);
  const created = calls.filter(({ callee }) => callee === 'model');
  const models = [...new Set([...created, ...others])].flatMap((call) =>
    readModel(call, fallbackName).map((model) => ({ ...model, isOfOtherFile: call.module !== module })),
  );

  // A schema that isn't part of another one is meant for a collection, even if its model is created in another file.
  const schemas = calls.filter(isSchema);
  const used = new Set<Value>(models.map(({ schema }) => schema));
  const visit = (value: Value): void => {
    if (used.has(value)) return;
    used.add(value);
    if (value.is === 'list') value.items.forEach(visit);
    if (value.is === 'record') value.members.forEach(visit);
  };
  for (const { schema } of [...discriminators.values()].flat()) visit(schema);
  for (const schema of schemas) schema.parameters.forEach(visit);
  for (const { callee, of, parameters } of calls) {
    if (callee === 'add') parameters.filter((value) => isSchema(of) && !used.has(value)).forEach(visit);
  }
  // A function that creates schemas returns a new one for each call, all with the same text.
  const usedTexts = new Set([...used].map(({ node }) => node));
  const alone = schemas.filter(({ node }) => !usedTexts.has(node));

  const withoutModel = alone.length + models.length > 0 ? alone : schemas.slice(-1);
  return {
    models: [...models, ...withoutModel.map((schema) => ({ name: getSchemaName(schema) ?? fallbackName, schema }))],
    discriminators,
  };
};

const isDefinition = (value: Value | undefined): value is Value => isSchema(value) || value?.is === 'record';

const readModel = ({ callee, of, parameters }: Call, fallbackName: string): readonly MongooseModel[] => {
  const [name, schema, collection] = parameters;
  if (!isDefinition(schema)) return [];

  const modelName = textOf(toData(name));
  return [
    {
      name: modelName ?? getSchemaName(schema) ?? fallbackName,
      ...(callee === 'model'
        ? { collection: textOf(toData(collection)), usualCollection: modelName && toCollectionName(modelName) }
        : { unknownBase: of }),
      schema,
    },
  ];
};

/**
 * Models, schemas and paths can have discriminators.
 *
 * @returns in `others` the models of other files that have discriminators in this one, and discriminators of nobody knows
 *   what
 */
const findDiscriminators = (calls: readonly Call[]) => {
  const discriminators = new Map<Value, Discriminator[]>();
  const others: Call[] = [];
  for (const call of calls) {
    const [given, schema, options] = call.parameters;
    if (call.callee !== 'discriminator' || !isDefinition(schema)) continue;

    const name = textOf(toData(given)) ?? getSchemaName(schema);
    const base = findExtended(calls, call.of);
    if (name && base) {
      const value = textOf(toData(memberOf(options, 'value') ?? options)) ?? name;
      discriminators.set(base, [...(discriminators.get(base) ?? []), { name, value, schema }]);
      if (call.of?.is === 'call' && call.of.callee === 'model') others.push(call.of);
    } else others.push(call);
  }
  return { discriminators, others };
};

/** The schema of what has a discriminator. */
const findExtended = (calls: readonly Call[], of: Value | undefined): Value | undefined => {
  if (of?.is !== 'call') return undefined;
  if (of.callee === 'Schema') return of;

  const [name, schema] = of.parameters;
  if (of.callee === 'path' && isSchema(of.of)) {
    const path = memberOf(of.of.parameters[0], textOf(toData(name)) ?? '');
    const type = memberOf(path, 'type') ?? path;
    const item = type?.is === 'list' ? type.items[0] : type;
    return [item, memberOf(item, 'type')].find(isSchema);
  }
  if (of.callee !== 'model') return undefined;
  // `mongoose.model("Event")` is the model that was created before.
  const isNamesake = ({ callee, parameters }: Call): boolean =>
    callee === 'model' && isDefinition(parameters[1]) && toData(parameters[0]) === toData(name);
  return isDefinition(schema) ? schema : calls.find(isNamesake)?.parameters[1];
};

/** "address" for `const addressSchema = new Schema(…)`. */
export const getSchemaName = ({ module, node }: Value): string | undefined =>
  getVariableNames(module).get(node) || undefined;

const getVariableNames = memoize(
  ({ nodes }: Module): ReadonlyMap<unknown, string> =>
    new Map(
      nodes.flatMap((node) =>
        node.type === 'VariableDeclarator' && node.id.type === 'Identifier'
          ? [[node.init, node.id.name.replace(/_?schema$/i, '')] as const]
          : [],
      ),
    ),
);
