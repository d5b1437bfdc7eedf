import { getText } from '../../config/texts/getText.ts';
import { memoize } from '../../common/memoize.ts';
import { getNewGuid, type Id, type IdPath } from '../../model/ids.ts';
import { isRecord, omit, textOf } from '../../model/objects.ts';
import { createNameChecker } from '../../modelling/names/uniqueNames.ts';
import { buildParts } from '../drafts/buildParts.ts';
import { type EntityDraft, type FieldDraft, type RelationshipDraft, withValues } from '../drafts/draft.ts';
import { locateFields, withIds } from '../drafts/locate.ts';
import type { OpenReference, Reader, ReadRequest, ReadWarning } from '../importing/reader.ts';
import { createReadFailure, getPlaceAt } from '../importing/readFailure.ts';
import { getNameWithoutExtension } from '../importing/sourceFile.ts';
import { withIndexes } from '../mongoDb/indexes.ts';
import { type Drafting, draftPaths, isSchema, warnOfUnread } from './draftPaths.ts';
import { evaluate, memberOf, toData, type Value } from './evaluate.ts';
import { loadModule, type Module } from './modules.ts';

type Call = Value & { readonly is: 'call' };

/** An entity for each model of a file, and a definition for each schema inside of another. */
export const readMongoose: Reader = async (request) => {
  const { target } = request;
  const module = await loadModule(request);
  const { drafting, draftDefinitions, warnings } = startDrafting(request, module);
  const models = findModels(module);
  if (models.length === 0) {
    const title = getText(target, 'MODAL_WINDOW___ERROR_READING_MONGOOSE_SCHEMA');
    throw createReadFailure(getText(target, 'READING_MONGOOSE___NO_SCHEMA'), { title });
  }

  const entities = models.map((model) => draftEntity(drafting, model));
  const ofEntities = drafting.marks.size;
  const definitions = draftDefinitions();
  // Relationships and indexes belong to entities, and a definition may stand in many.
  for (const { at, ref, index } of [...drafting.marks.values()].slice(ofEntities)) {
    const message = getText(target, 'READING_MONGOOSE___IN_SUBSCHEMA');
    if (ref ?? index) drafting.warn(at, { message, skipped: ref ? 'relationship' : 'index' });
  }
  const { relationships, openReferences } = joinModels(request, drafting, entities);
  const { parts, ...result } = buildParts(request, { entities, definitions, relationships }, warnings);

  return { ...result, parts: { ...parts, ...(openReferences.length > 0 && { openReferences }) }, content: 'schema' };
};

interface MongooseModel {
  readonly name: string;
  readonly collection?: string;
  /** What gives its fields: its schema, behind that of the model which it is a discriminator of. */
  readonly schemas: readonly Value[];
}

const getCalls = memoize((module: Module): readonly Call[] =>
  module.nodes
    .filter(({ type }) => type === 'CallExpression' || type === 'NewExpression')
    .map((node) => evaluate(module, node))
    .filter((value): value is Call => value.is === 'call' && value.module === module),
);

const findModels = (module: Module): readonly MongooseModel[] => {
  const calls = [...new Set(getCalls(module))];
  const models = calls.flatMap(({ callee, of, parameters: [name, schema, collection] }) => {
    if (!['model', 'discriminator'].includes(callee) || !schema || !(isSchema(schema) || schema.is === 'record'))
      return [];

    const base = callee === 'discriminator' && of?.is === 'call' ? of.parameters.slice(1, 2) : [];
    return {
      name: textOf(toData(name)) ?? getSchemaName(schema) ?? getNameWithoutExtension(module.file.name),
      collection: callee === 'model' ? textOf(toData(collection)) : undefined,
      schemas: [...base, schema],
    };
  });

  // A schema that no other one holds is meant for a collection, also where another file makes its model.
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
  const alone = schemas.filter((schema) => !used.has(schema));

  return [
    ...models,
    ...(alone.length + models.length > 0 ? alone : schemas.slice(-1)).map((schema) => ({
      name: getSchemaName(schema) ?? getNameWithoutExtension(module.file.name),
      schemas: [schema],
    })),
  ];
};

/** "address" for `const addressSchema = new Schema(…)`. */
const getSchemaName = ({ module, node }: Value): string | undefined => getVariableNames(module).get(node) || undefined;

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

const startDrafting = ({ target }: ReadRequest, first: Module) => {
  const makeUnique = createNameChecker({ fieldKeyword: 'name', siblings: [] });
  const defined = new Map<Value, { readonly id: Id; readonly name: string }>();
  const warnings: ReadWarning[] = [];
  const given = new Set<string>();
  const drafting: Drafting = {
    target,
    marks: new Map(),
    budget: { fields: 100_000 },
    refer: (schema, name) => {
      const definition = defined.get(schema) ?? { id: getNewGuid(), name: makeUnique(getSchemaName(schema) ?? name) };
      defined.set(schema, definition);
      return { kind: 'reference', definition };
    },
    warn: ({ module, node }, warning) => {
      const key = `${module.file.path} ${node.start} ${warning.message}`;
      if (given.has(key)) return;

      given.add(key);
      const place = { ...getPlaceAt(module.text, node.start), ...(module !== first && { file: module.file.name }) };
      warnings.push({ ...warning, place });
    },
  };

  const draftDefinitions = (): readonly FieldDraft[] => {
    const drafts: FieldDraft[] = [];
    // The loop also reaches the definitions that it asks for.
    for (const [schema, definition] of defined) {
      drafts.push({ ...definition, kind: 'document', children: draftSchema(drafting, schema) });
    }
    return drafts;
  };
  return { drafting, draftDefinitions, warnings };
};

const callsOn = (schema: Value, callee: string): readonly Call[] =>
  getCalls(schema.module).filter((call) => call.of === schema && call.callee === callee);

const draftSchema = (drafting: Drafting, schema: Value): readonly FieldDraft[] => {
  const [definition, options] = isSchema(schema) ? schema.parameters : [schema];
  const added = callsOn(schema, 'add').flatMap(({ parameters }) => parameters.slice(0, 1));
  const given = [...(definition ? [definition] : []), ...added].flatMap((value) =>
    isSchema(value) ? value.parameters.slice(0, 1) : [value],
  );
  for (const plugin of callsOn(schema, 'plugin')) warnOfUnread(drafting, plugin, 'plugin');

  const timestamps = toData(memberOf(options, 'timestamps'));
  const stamps = ['createdAt', 'updatedAt'].flatMap((usual): readonly FieldDraft[] => {
    const name = isRecord(timestamps) ? (timestamps[usual] ?? true) : timestamps;
    return name ? [{ kind: 'dateTime', name: textOf(name) ?? usual }] : [];
  });
  const fields = given.flatMap((value) => draftPaths(drafting, value));
  return [...fields, ...stamps.filter((stamp) => !fields.some(({ name }) => name === stamp.name))];
};

const draftEntity = (drafting: Drafting, { name, collection, schemas }: MongooseModel): EntityDraft => {
  const { target, marks, warn } = drafting;
  const byName = new Map(
    schemas.flatMap((schema) => draftSchema(drafting, schema)).map((field) => [field.name, field]),
  );
  const key = withValues<FieldDraft>(byName.get('_id') ?? { kind: 'objectId', name: '_id' }, {
    primaryKey: true,
    required: true,
  });
  byName.delete('_id');

  const [schema] = schemas;
  const code =
    collection ?? textOf(toData(memberOf(isSchema(schema) ? schema.parameters[1] : undefined, 'collection')));
  const entity = {
    id: getNewGuid(),
    name,
    fields: withIds([key, ...byName.values()]),
    ...(code && { values: { code } }),
  };
  const indexes = [
    ...locateFields(entity).flatMap(({ id, names }) => {
      const { index } = marks.get(id) ?? {};
      return index ? [{ ...omit(index, ['kind']), key: { [names.join('.')]: index['kind'] } }] : [];
    }),
    ...schemas
      .flatMap((each) => callsOn(each, 'index'))
      .flatMap(({ parameters }) => {
        const [fields, options] = parameters.map((parameter) => toData(parameter));
        return isRecord(fields) ? [{ ...(isRecord(options) && options), key: fields }] : [];
      }),
  ];
  return withIndexes(entity, { target, indexes, warn: (warning) => schema && warn(schema, warning) });
};

/** A field's `ref` names a model of this file, of one before it, or of one that is yet to come. */
const joinModels = ({ target, earlier }: ReadRequest, { marks, warn }: Drafting, entities: readonly EntityDraft[]) => {
  const ownKeys = new Map(entities.map(({ name, id, fields }) => [name, [id, fields[0]?.id ?? '']]));
  const earlierKeys = earlier
    .flatMap(({ collections = [] }) => collections)
    .map(({ collectionName, id, properties }) => {
      const key = properties?.find(({ name }) => name === '_id');
      return [collectionName, key && [id, key.id]] as const;
    });
  const keys = new Map<string, IdPath | undefined>([...earlierKeys, ...ownKeys]);

  const find = (
    { id = '', name, children = [] }: FieldDraft,
    above: IdPath,
    holder: string,
  ): readonly OpenReference[] => {
    const [path, { ref, at }] = [[...above, id], marks.get(id) ?? {}];
    const below = children.flatMap((child) => find(child, path, name ?? holder));
    if (!ref || !at) return below;

    const values = { name: name ?? holder, model: ref };
    if (!keys.has(ref)) warn(at, { message: getText(target, 'READING_MONGOOSE___UNKNOWN_MODEL', values) });
    return [{ entityName: ref, path: children[0]?.id ? [...path, children[0].id] : path }, ...below];
  };
  const references = entities.flatMap(({ id, fields }) => fields.flatMap((field) => find(field, [id], '')));
  const waiting = earlier
    .flatMap(({ openReferences = [] }) => openReferences)
    .filter(({ entityName }) => ownKeys.has(entityName));

  return {
    relationships: [...waiting, ...references].flatMap(({ entityName, path }): readonly RelationshipDraft[] => {
      const key = keys.get(entityName);
      return key ? [{ parentField: [key], childField: [path], childCardinality: '0..n' }] : [];
    }),
    openReferences: references.filter(({ entityName }) => !keys.has(entityName)),
  };
};
