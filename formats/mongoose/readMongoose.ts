/*
 * Reads a module with Mongoose schemas and turns its models into entities, definitions,
 * relationships and open references. `readMongoose` calls `readModule`, which drafts the entities
 * first, then the definitions they refer to, then the indexes and the relationships. These steps
 * share one `Reading` object, whose `marks` hold options by field id until indexes and references
 * are made from them. For MongoDB, matching entities that the model already has are also written
 * as modules and read in the same way, so that the result can tell what the model itself would
 * say.
 */
import { getTargetText } from '../../config/texts/getText.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { getNewGuid, type Id, type IdPath } from '../../model/ids.ts';
import { isRecord, omit, pick, textOf } from '../../model/objects.ts';
import { getName, getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { createNameChecker } from '../../modelling/names/uniqueNames.ts';
import { buildParts } from '../drafts/buildParts.ts';
import {
  type EntityDraft,
  type FieldDraft,
  type ModelDraft,
  type RelationshipDraft,
  type Values,
  withValues,
} from '../drafts/draft.ts';
import { locateFields, mergeByName, withIds } from '../drafts/locate.ts';
import { note, readNotes } from '../reading/objectNotes.ts';
import { createPlacedWarnings } from '../reading/placedWarnings.ts';
import type { ModelParts, OpenReference, Reader, ReadRequest, ReadResult, ReadWarning } from '../reading/reader.ts';
import { asOwnModel } from '../writing/asOwnModel.ts';
import { createReadFailure } from '../reading/readFailure.ts';
import { readCollation } from '../mongoDb/collation.ts';
import { withIndexes } from '../mongoDb/indexes.ts';
import { readStorage } from '../mongoDb/readStorage.ts';
import {
  type Drafting,
  draftPaths,
  isSchema,
  type Marks,
  warnOfLost,
  warnOfUnread,
  withFilter,
  withOwnKey,
  withRequiredParents,
} from './draftPaths.ts';
import { type Call, getCalls, getCallsInside, quote, toData, type Value } from './evaluate.ts';
import { withKinds } from './discriminators.ts';
import { findLostSchemaOptions } from './options.ts';
import { findModels, type FoundModels, getSchemaName, type MongooseModel } from './findModels.ts';
import { loadModule, type Module } from './modules.ts';

/** Reads an entity for each model in a file, and a definition for each schema inside of another. */
export const readMongoose: Reader = async (request) => {
  const result = await readModule(request);
  const own = await readOwnWords(request, result.parts);
  if (!own) return result;

  // What the model's own module says will be written again.
  const kept = new Set(own.warnings.flatMap(({ names = [] }) => names));
  // A warning goes only if all of its names also appear in warnings about the model's own module.
  // With the names `a` and `b` and only `a` in `kept`, it stays, as does a warning without
  // `names`. An empty list would let it go, since `every` is true for it.
  const warnings = result.warnings?.filter(({ names }) => !names?.every((name) => kept.has(name)));
  return { ...result, warnings, ownWords: own.parts };
};

/**
 * What the model itself says in a module, as that would be read: it has no whole numbers, no alternatives, and no schema
 * that contains itself.
 */
const readOwnWords = async (
  request: ReadRequest,
  { collections = [], definitions: used = [] }: ModelParts,
): Promise<Pick<Required<ReadResult>, 'parts' | 'warnings'> | undefined> => {
  const { target } = request;
  if (target.target.link !== 'MONGODB') return undefined;
  const names = new Set(collections.flatMap(({ collectionName, code }) => [collectionName, code ?? '']));
  const model = asOwnModel(request.model);
  const isKnown = (own: Entity): boolean => {
    // A person may have given it another name since it was read.
    const { hasSaid } = readNotes(model, own.id, {}).others;
    return [...names].some(
      (name) => [getName(own), getNameInDatabase(own)].includes(name) || hasSaid(note('name', name)),
    );
  };
  const known = model.collections?.filter(isKnown) ?? [];
  // A new schema may use a definition that no known one uses.
  const shared = model.definitions?.properties?.filter((own) => used.some(({ name }) => name === getName(own))) ?? [];
  // The writer takes entities, so shared definitions get a helper entity that refers to them.
  const all = shared.length > 0 ? [...known, createUser(model, shared)] : known;
  if (all.length === 0) return undefined;

  const { mongooseWriter } = await import('./mongooseWriter.ts');
  const job = {
    target,
    model,
    kind: { name: '' },
    format: undefined,
    options: {},
    progress: async () => {},
    callPlugin: () => Promise.reject(new Error('This script needs no plugin')),
  };
  const told: ModelParts[] = [];
  const warnings: ReadWarning[] = [];
  for (const entity of all) {
    const text = String(await mongooseWriter.entity?.(job, entity));
    const file = { ...request.file, name: 'own.js', readText: async () => text };
    // The written text is read like any other module. `earlier` is empty, so nothing is joined
    // with the models of other files.
    const read = await readModule({ ...request, file, earlier: [] });
    // The helper entity is no part of the model, so only the definitions are taken from its
    // module.
    told.push(known.includes(entity) ? read.parts : pick(read.parts, ['definitions']));
    warnings.push(...(read.warnings ?? []));
  }
  // Several modules may contain the same definition. The `Map` below keeps one for each name, and
  // the last one read wins.
  const definitions = told.flatMap((each) => each.definitions ?? []);
  const parts = {
    collections: told.flatMap((each) => each.collections ?? []),
    relationships: told.flatMap((each) => each.relationships ?? []),
    definitions: [...new Map(definitions.map((definition) => [definition.name, definition])).values()],
  };
  return { parts, warnings };
};

/** An entity with a field for each of these definitions. */
const createUser = ({ id, definitions }: Model, shared: readonly Definition[]): Entity => ({
  id: '',
  type: 'object',
  collectionName: 'user',
  properties: shared.map((definition) => ({
    id: definition.id,
    name: definition.id,
    type: 'reference',
    refType: 'model',
    ref: definition.id,
    refIdPath: [id, definitions?.id ?? '', definition.id],
  })),
});

const readModule: Reader = async (request) => {
  const { target } = request;
  const module = await loadModule(request);
  const { models, discriminators } = findModels(module);
  const { drafting, draftDefinitions, warnings } = startDrafting(request, { module, discriminators });
  if (models.length === 0) {
    const title = getTargetText(target, 'MODAL_WINDOW___ERROR_READING_MONGOOSE_SCHEMA');
    throw createReadFailure(getTargetText(target, 'READING_MONGOOSE___NO_SCHEMA'), { title });
  }

  const drafts = models.map((model) => ({ model, entity: draftEntity(drafting, model) }));
  const definitions = withIds(draftDefinitions());
  // The list keeps the order of `models`, on which `joinModels` relies when it looks up an entity
  // by its place.
  const entities = drafts.map((draft) => addIndexes(drafting, { ...draft, definitions }));
  const { relationships, openReferences } = joinModels(request, drafting, { models, entities, definitions });
  const { parts, ...result } = buildParts(request, { entities, definitions, relationships }, warnings);

  return {
    ...result,
    parts: { ...parts, ...(openReferences.length > 0 && { openReferences }) },
    content: 'schema',
    extendedIds: drafts.flatMap(({ model, entity }) => (model.isOfOtherFile ? entity.id : [])),
  };
};

type Reading = Drafting & Pick<FoundModels, 'discriminators'>;

/**
 * Creates the state that one reading shares. `drafting` and `draftDefinitions` use the same map of
 * definitions, so the latter gives the complete list only after all entities are drafted.
 */
const startDrafting = (
  { target }: ReadRequest,
  { module, discriminators }: { readonly module: Module } & Pick<FoundModels, 'discriminators'>,
) => {
  const makeUnique = createNameChecker({ fieldKeyword: 'name', siblings: [] });
  // The key is the `Value` object itself, so a schema that is used in two places gives one
  // definition with one id, provided that both places hold the same object.
  const defined = new Map<Value, { readonly id: Id; readonly name: string }>();
  const { warnings, warnAt } = createPlacedWarnings(module);
  const drafting: Reading = {
    target,
    marks: new Map(),
    discriminators,
    budget: { fields: 100_000 },
    // The id is given out before the definition is drafted. A schema that contains itself can
    // therefore refer to its own entry instead of being drafted without end.
    refer: (schema, name) => {
      const definition = defined.get(schema) ?? { id: getNewGuid(), name: makeUnique(getSchemaName(schema) ?? name) };
      defined.set(schema, definition);
      return { kind: 'reference', definition };
    },
    warn: ({ module, node }, warning) => warnAt(module, node.start, warning),
  };

  const draftDefinitions = (): readonly FieldDraft[] => {
    const drafts: FieldDraft[] = [];
    // The loop also visits the definitions that are added here.
    for (const [schema, definition] of defined) {
      const children = draftSchema(drafting, schema);
      // Mongoose gives a subdocument an `_id` unless its schema has `_id: false`. Only the value
      // `false` counts, so a missing option leads to a key.
      const isKeyless = getOption(schema, '_id') === false;
      drafts.push({ ...definition, kind: 'document', children: isKeyless ? children : withOwnKey(children) });
    }
    return drafts;
  };
  return { drafting, draftDefinitions, warnings };
};

/** The calls on a schema, in its own file and in those of its plugins whose text is available. */
const callsOn = (schema: Value, callee: string): readonly Call[] => {
  const isOnIt = ({ of }: Call): boolean => of?.node === schema.node;
  const own = getCalls(schema.module).filter(isOnIt);
  // A plugin gets the schema and then its options, so its function is searched with these as its
  // arguments. For `schema.plugin(addOwner, { field: 'by' })` they are the schema and that record.
  const ofPlugins = own.flatMap(({ callee: name, parameters: [plugin, ...options] }) =>
    name === 'plugin' && plugin?.is === 'function' ? getCallsInside(plugin, [schema, ...options]).filter(isOnIt) : [],
  );

  // The calls of plugins come last, so in `listOptions` a setting made by a plugin replaces one of
  // the same name in the file.
  return [...own, ...ofPlugins].filter((call) => call.callee === callee);
};

const getOption = (schema: Value | undefined, name: string): unknown => toData(schema && listOptions(schema).get(name));

/** What the schema is created with, and what is set later. */
const listOptions = (schema: Value): ReadonlyMap<string, Value> => {
  const given = isSchema(schema) ? schema.parameters[1] : undefined;
  // `schema.set('capped')` without a value only asks for the option, so it is skipped.
  const settings = callsOn(schema, 'set').flatMap(({ parameters: [name, value] }) =>
    value ? [[String(toData(name)), value] as const] : [],
  );
  // Later entries win: `new Schema({}, { capped: 1000 })` followed by `schema.set('capped', 2000)`
  // gives 2000.
  return new Map([...(given?.is === 'record' ? given.members : []), ...settings]);
};

/** The fields of a schema and of its discriminators, whose documents lie among its own. */
const draftSchema = (reading: Reading, schema: Value): readonly FieldDraft[] => {
  const fields = draftOwnFields(reading, schema);
  const extensions = listExtensions(reading, schema);
  if (extensions.length === 0) return fields;

  const kinds = extensions.map(({ drafting, ...kind }) => ({ ...kind, fields: draftOwnFields(drafting, kind.schema) }));
  return withKinds(fields, { key: getDiscriminatorKey(schema), kinds });
};

const getDiscriminatorKey = (schema: Value): string => textOf(getOption(schema, 'discriminatorKey')) ?? '__t';

/**
 * Gives each discriminator a copy of the reading with a filter for its documents. With
 * `discriminatorKey: 'kind'` and the value `buy`, the filter is `{ kind: 'buy' }`. The copy is
 * shallow, so marks, budget and warnings still go to the same objects.
 */
const listExtensions = (reading: Reading, schema: Value) =>
  (reading.discriminators.get(schema) ?? []).map((discriminator) => ({
    ...discriminator,
    drafting: { ...reading, filter: { [getDiscriminatorKey(schema)]: discriminator.value } },
  }));

/** The fields of a schema without those of its discriminators. */
const draftOwnFields = (drafting: Drafting, schema: Value): readonly FieldDraft[] => {
  const added = callsOn(schema, 'add').flatMap(({ parameters }) => parameters.slice(0, 1));
  // A schema is replaced by its first argument, so that `draftPaths` gets the objects with the
  // paths.
  const given = [schema, ...added].flatMap((value) => (isSchema(value) ? value.parameters.slice(0, 1) : [value]));
  for (const call of callsOn(schema, 'plugin')) {
    if (call.parameters[0]?.is !== 'function') warnOfUnread(drafting, call, 'plugin');
  }

  const timestamps = getOption(schema, 'timestamps');
  // A field that Mongoose renews with each update is known by its usual name.
  const isRenamed = isRecord(timestamps) && (textOf(timestamps['updatedAt']) ?? 'updatedAt') !== 'updatedAt';
  const lost = [...(isRenamed ? ['timestamps'] : []), ...findLostSchemaOptions(listOptions(schema))];
  warnOfLost(drafting, schema, { name: getSchemaName(schema) ?? 'Schema', lost });
  const stamps = ['createdAt', 'updatedAt'].flatMap((usual): readonly FieldDraft[] => {
    // A member that is missing from the object counts as true. `{ createdAt: 'made' }` gives the
    // fields `made` and `updatedAt`, `{ createdAt: false }` gives only `updatedAt`, and without
    // the option there are none.
    const name = isRecord(timestamps) ? (timestamps[usual] ?? true) : timestamps;
    return name ? [{ kind: 'dateTime', name: textOf(name) ?? usual, values: { now: true } }] : [];
  });
  const typeKey = textOf(getOption(schema, 'typeKey'));
  return withRequiredParents(
    mergeByName([...given.flatMap((value) => draftPaths({ ...drafting, typeKey }, value)), ...stamps]),
  );
};

const draftEntity = (reading: Reading, model: MongooseModel): EntityDraft => {
  const { name, collection, usualCollection, schema, unknownBase } = model;
  if (unknownBase) {
    const message = getTargetText(reading.target, 'READING_MONGOOSE___DISCRIMINATOR', {
      name,
      base: quote(unknownBase),
    });
    reading.warn(schema, { message });
  }
  const fields = draftSchema(reading, schema);
  // An `_id` that the schema declares keeps its kind, and otherwise the object id that Mongoose
  // adds is put in. Either way it becomes a required primary key.
  const key = withValues<FieldDraft>(
    fields.find((field) => field.name === '_id') ?? { kind: 'objectId', name: '_id' },
    {
      primaryKey: true,
      required: true,
    },
  );
  const others = fields.filter((field) => field.name !== '_id');
  // The model's own `collection` wins over the option of the schema, and the usual one is the last
  // resort. The name is stored only if it differs from that of the model.
  const code = collection ?? textOf(getOption(schema, 'collection')) ?? usualCollection;
  // The key has to be the first field, because `joinModels` takes `fields[0]` as the target of
  // relationships.
  const drafts = withIds([key, ...others]);
  const values = { ...(code && code !== name && { code }), ...readStorageOptions(reading, schema, drafts) };
  return { id: getNewGuid(), name, fields: drafts, values };
};

/** The first run of the program creates the collection with these. */
const readStorageOptions = ({ target }: Reading, schema: Value, fields: readonly FieldDraft[]): Values => {
  if (target.target.link !== 'MONGODB') return {};
  // The values are taken apart by position, so the order here has to match that of
  // `storageOptions`.
  const [capped, timeseries, expireAfterSeconds, collation] = storageOptions.map((name) => getOption(schema, name));
  // `capped: 1000` becomes `{ size: 1000, capped: true }`, and `capped: { size: 1000, max: 5 }`
  // keeps its members and gets `capped: true`. Without the option, or with 0, none of these is
  // set.
  const limits = isRecord(capped) ? capped : { size: capped };
  const options = { ...(capped ? { ...limits, capped: true } : undefined), timeseries, expireAfterSeconds };
  return { ...readStorage(options, fields), ...readCollation(collation) };
};

const storageOptions = ['capped', 'timeseries', 'expireAfterSeconds', 'collation'];

interface Indexing {
  readonly model: MongooseModel;
  readonly entity: EntityDraft;
  readonly definitions: readonly FieldDraft[];
}

const addIndexes = (reading: Reading, { model: { schema }, entity, definitions }: Indexing) => {
  const { target, marks, warn } = reading;
  const ofFields = locateFields(entity, definitions).flatMap(({ field, names }) => {
    // An index on the path `name.first` with the kind 1 becomes `{ key: { 'name.first': 1 } }`,
    // and its other options stay beside the key.
    const { index } = findMarks(marks, field, 'index') ?? {};
    return index ? [{ ...omit(index, ['kind']), key: { [names.join('.')]: index['kind'] } }] : [];
  });
  const ofSchemas = [{ schema, drafting: reading }, ...listExtensions(reading, schema)].flatMap((owner) =>
    callsOn(owner.schema, 'index').flatMap(({ parameters }) => {
      // A call whose first argument can't be read as an object gives no index. Missing options
      // count as an empty object, which still goes through `withFilter`.
      const [fields, options] = parameters.map((parameter) => toData(parameter));
      return isRecord(fields) ? [{ ...withFilter(owner.drafting, isRecord(options) ? options : {}), key: fields }] : [];
    }),
  );

  const indexes = [...ofFields, ...ofSchemas];
  return withIndexes(entity, { target, indexes, definitions, warn: (warning) => warn(schema, warning) });
};

/** Options on an array and on its item mean the same. */
const findMarks = (marks: Drafting['marks'], field: FieldDraft, key: keyof Marks): Marks | undefined =>
  [field, itemOf(field)].map((each) => marks.get(each?.id ?? '')).find((found) => found?.[key]);

const itemOf = ({ kind, children }: FieldDraft): FieldDraft | undefined =>
  kind === 'array' ? children?.[0] : undefined;

/** The names of the models whose documents lie in a collection that was read before. */
const listModelNames = ({ collectionName, properties = [] }: Entity): readonly string[] => {
  const kinds = properties.filter(({ choice }) => choice).flatMap((choice) => choice.properties ?? []);
  return [collectionName, ...kinds.flatMap(({ displayName }) => textOf(displayName) ?? [])];
};

/**
 * Creates relationships from the `ref` of fields, which names a model of this file, of an earlier or of a later one.
 */
const joinModels = (
  { target, earlier }: ReadRequest,
  { marks, discriminators, warn }: Reading,
  { models, entities, definitions }: ModelDraft & Pick<FoundModels, 'models'>,
) => {
  // Gives for each model name the path to the key of its entity. A discriminator has no entity of
  // its own, so its name leads to that of the base: with `Click` below `Event`, both names have
  // the ids of `Event`.
  const ownKeys = new Map(
    models.flatMap(({ name, schema }, place) => {
      const { id = '', fields = [] } = entities[place] ?? {};
      const kinds = discriminators.get(schema) ?? [];
      return [name, ...kinds.map((kind) => kind.name)].map((model) => [model, [id, fields[0]?.id ?? '']] as const);
    }),
  );
  const earlierKeys = earlier
    .flatMap(({ collections = [] }) => collections)
    .flatMap((entity) => {
      // An entity without `_id` still makes its names known. A `ref` to it then causes no warning,
      // but no relationship either.
      const key = entity.properties?.find(({ name }) => name === '_id');
      return listModelNames(entity).map((model) => [model, key && [entity.id, key.id]] as const);
    });
  // Own keys come last, so a model of this file wins over an earlier one of the same name.
  const keys = new Map<string, IdPath | undefined>([...earlierKeys, ...ownKeys]);

  const references = entities
    .flatMap((entity) => locateFields(entity, definitions))
    .flatMap(({ field, path }): readonly OpenReference[] => {
      const { ref, at } = findMarks(marks, field, 'ref') ?? {};
      if (!ref || !at) return [];

      const values = { name: field.name ?? '', model: ref };
      const message = getTargetText(target, 'READING_MONGOOSE___UNKNOWN_MODEL', values);
      // An unknown model may still come with a later file, so the reference isn't dropped: it goes
      // on in `openReferences`, and the warning names the missing entity.
      if (!keys.has(ref)) warn(at, { message, missingEntity: ref });
      // In a list of references the relationship belongs to the item, so its id is added to the
      // path.
      const itemId = itemOf(field)?.id;
      return [{ entityName: ref, path: itemId ? [...path, itemId] : path }];
    });
  // References that earlier files left open and that a model of this file now answers.
  const waiting = earlier
    .flatMap(({ openReferences = [] }) => openReferences)
    .filter(({ entityName }) => ownKeys.has(entityName));

  return {
    relationships: [...waiting, ...references].flatMap(({ entityName, path }): readonly RelationshipDraft[] => {
      const key = keys.get(entityName);
      return key ? [{ parentField: [key], childField: [path] }] : [];
    }),
    openReferences: references.filter(({ entityName }) => !keys.has(entityName)),
  };
};
