import { memoize } from '../../common/memoize.ts';
import { textOf } from '../../model/objects.ts';
import { getNameWithoutExtension } from '../reading/sourceFile.ts';
import { toCollectionName } from './collectionNames.ts';
import { isSchema } from './draftPaths.ts';
import { getCalls, toData, type Value } from './evaluate.ts';
import type { Module } from './modules.ts';

export interface MongooseModel {
  readonly name: string;
  readonly collection?: string;
  /** The collection of a model that doesn't name one, nor does its schema. */
  readonly usualCollection?: string | undefined;
  /** The model which it is a discriminator of. */
  readonly baseName?: string | undefined;
  /** The schemas with its fields: its own, behind that of its base. */
  readonly schemas: readonly Value[];
}

export const findModels = (module: Module): readonly MongooseModel[] => {
  const calls = getCalls(module);
  const models = calls.flatMap(({ callee, of, parameters: [name, schema, collection] }) => {
    if (!['model', 'discriminator'].includes(callee) || !schema || !(isSchema(schema) || schema.is === 'record'))
      return [];

    const [baseName, base] = callee === 'discriminator' && of?.is === 'call' ? of.parameters : [];
    const modelName = textOf(toData(name));
    return {
      name: modelName ?? getSchemaName(schema) ?? getNameWithoutExtension(module.file.name),
      collection: callee === 'model' ? textOf(toData(collection)) : undefined,
      usualCollection: callee === 'model' && modelName ? toCollectionName(modelName) : undefined,
      baseName: textOf(toData(baseName)),
      schemas: [...(base ? [base] : []), schema],
    };
  });

  // A schema that isn't part of another one is meant for a collection, even if its model is created in another file.
  const schemas = calls.filter(isSchema);
  const used = new Set<Value>(models.flatMap((model) => model.schemas));
  const visit = (value: Value): void => {
    if (used.has(value)) return;
    used.add(value);
    if (value.is === 'list') value.items.forEach(visit);
    if (value.is === 'record') value.members.forEach(visit);
  };
  for (const schema of schemas) schema.parameters.forEach(visit);
  for (const { callee, of, parameters } of calls) {
    if (callee === 'add') parameters.filter((value) => isSchema(of) && !used.has(value)).forEach(visit);
  }
  // A function that creates schemas returns a new one for each call, all with the same text.
  const usedTexts = new Set([...used].map(({ node }) => node));
  const alone = schemas.filter(({ node }) => !usedTexts.has(node));

  return [
    ...models,
    ...(alone.length + models.length > 0 ? alone : schemas.slice(-1)).map((schema) => ({
      name: getSchemaName(schema) ?? getNameWithoutExtension(module.file.name),
      schemas: [schema],
    })),
  ];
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
