import { firstWithTimeSeries, toVersionNumber } from '../../config/levels/mongoDb/versions.ts';
import { getText } from '../../config/texts/getText.ts';
import type { Container } from '../../model/container.ts';
import type { Entity } from '../../model/entity.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getFirstRow, isBlank, pick, textOf } from '../../model/objects.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { findKeyInDocument } from '../../modelling/keys/documentPaths.ts';
import type { JsonSchema } from '../jsonSchema/jsonSchema.ts';
import { toNumber } from '../jsonSchema/validValues.ts';
import { commentLines } from '../writing/comments.ts';
import { isItemActivated } from '../writing/deactivated.ts';
import { isOff, joinStatements, offWhen, print, statement } from '../writing/javaScript.ts';
import type { ScriptJob } from '../writing/writer.ts';
import { writeCollation } from './collation.ts';
import { findOldPlace, getRenamedFields, noteOldPlace, noteRenamedFields, writeNote } from './renamedOnServer.ts';
import { ifMissing } from './updating.ts';
import { describeIndexes, type IndexDefinition, writeIndex } from './writeIndexes.ts';
import { writeQueryValidator } from './writeQueryValidator.ts';
import { writeCollectionUsers } from './writeUsers.ts';
import { getOnServer, mergeWithServer } from './validatorOnServer.ts';
import { getSchema, isSchemaIncludeFle, writeJsonSchemaValidator } from './writeValidator.ts';

type Values = Readonly<Record<string, unknown>>;

/** How a time series is stored, instead of a granularity. */
export const bucketOptions = ['bucketMaxSpanSeconds', 'bucketRoundingSeconds'];

/** All statements of a collection except the one that chooses its database. An update also creates what is missing. */
export const getCollectionScript = (job: ScriptJob, entity: Entity): string => {
  const { target, model, options } = job;
  const name = getNameInDatabase(entity);
  const indexes = describeIndexes(model, entity);
  const oldPlace = options.isUpdate ? findOldPlace(model, entity) : undefined;
  // A collection without a validator on the server stays without one while validation is off.
  const isUnchecked = options.isUpdate && getOnServer(entity)?.isMissing && getValidationLevel(entity) === 'off';
  const { validation, hasUnmerged }: WrittenValidation = isUnchecked
    ? { validation: {} }
    : writeValidation(model, entity, getSchema(target, model, entity));
  const changes = { ...validation, ...writeUpdateOptions(model, entity) };
  // In an update, new collections get their validator from the command that follows.
  const createOptions = writeCreateOptions(model, entity, options.isUpdate ? {} : validation);
  const creation = statement('db.createCollection', name, createOptions);
  const hasChanges = Object.values(changes).some((value) => value !== undefined);

  return joinStatements(
    [
      hasUnmerged && writeNote(job, getText('SCRIPTS___UNMERGED_VALIDATOR', { name })),
      oldPlace && noteOldPlace(job, entity, oldPlace),
      options.isUpdate && noteRenamedFields(job, entity, oldPlace?.name ?? name),
      // An empty collection in the place of the renamed one would hide that its documents are still in that.
      !oldPlace && (options.isUpdate ? ifMissing(name, creation) : creation),
      options.isUpdate &&
        (hasChanges || oldPlace !== undefined) &&
        statement('db.runCommand', { collMod: name, ...changes }),
      ...indexes.map((index) => writeIndex(name, index, options.isUpdate)),
      writeSharding(job, entity, indexes),
      ...writeCollectionUsers(entity),
    ],
    isItemActivated(entity),
  );
};

/** The validator by itself, to be pasted where a tool asks for one. */
export const getValidatorText = (job: ScriptJob, entity: Entity): string => {
  const { target, model } = job;
  const written = writeJsonSchemaValidator(getSchema(target, model, entity), toVersionNumber(model.dbVersion) >= 4.2);
  const { validator, hasUnmerged } = mergeWithServer(written, getOnServer(entity), getRenamedFields(model, entity));
  const note = getText('SCRIPTS___UNMERGED_VALIDATOR', { name: getNameInDatabase(entity) });

  return joinStatements([hasUnmerged && writeNote(job, note), print(validator)], isItemActivated(entity));
};

/** The options of `createCollection` for how a collection is stored. */
export const writeCreateOptions = (model: Model, entity: Entity, validation: Values = {}): Values => {
  const { storageEngineName, configString, capped, size, max } = entity;
  const series = getTimeSeries(model, entity);

  return {
    storageEngine: storageEngineName === 'WiredTiger' && configString ? { wiredTiger: { configString } } : undefined,
    capped: capped === true,
    timeseries: series?.timeseries,
    ...validation,
    ...(capped === true && { size: toNumber(size), max: toNumber(max) }),
    collation: writeCollation(entity),
    expireAfterSeconds: series?.expireAfterSeconds,
  };
};

/** The fields of a time series can't be changed, and the server refuses a command that names them. */
const writeUpdateOptions = (model: Model, entity: Entity): Values => {
  const { timeseries: { granularity } = {}, expireAfterSeconds } = getTimeSeries(model, entity) ?? {};

  return { timeseries: granularity && { granularity }, expireAfterSeconds };
};

interface WrittenValidation {
  readonly validation: Values;
  readonly hasUnmerged?: boolean;
}

const writeValidation = (model: Model, entity: Entity, schema: JsonSchema): WrittenValidation => {
  const version = toVersionNumber(model.dbVersion);
  const query = version > 3.4 ? undefined : writeQueryValidator(schema);
  const merged = query
    ? undefined
    : mergeWithServer(
        writeJsonSchemaValidator(schema, version >= 4.2),
        getOnServer(entity),
        getRenamedFields(model, entity),
      );
  const validation = {
    // An update without a validator would leave the old one in place.
    validator: isOff(query) ? {} : (query ?? merged?.validator),
    validationLevel: getValidationLevel(entity),
    // Encrypted fields are refused unless the action is the server's own, "error".
    validationAction: isSchemaIncludeFle(schema)
      ? undefined
      : (textOf(entity.validationAction) || 'Warn').toLowerCase(),
  };

  // The server refuses to create a time series with any of these three.
  const isRefused = getTimeSeries(model, entity) !== undefined;
  return {
    validation: Object.fromEntries(Object.entries(validation).map(([key, value]) => [key, offWhen(isRefused, value)])),
    hasUnmerged: merged?.hasUnmerged === true,
  };
};

const getValidationLevel = (entity: Entity): string => (textOf(entity.validationLevel) || 'Off').toLowerCase();

const getTimeSeries = (model: Model, entity: Entity) => {
  if (toVersionNumber(model.dbVersion) < firstWithTimeSeries) return undefined;
  if (entity.timeseries !== true || entity.capped === true) return undefined;

  const row = getFirstRow(entity.timeseriesOptions);
  const { timeField, metaField, granularity, expireAfterSeconds } = row;
  const writeField = (keys: unknown): unknown => {
    const path = findKeyInDocument(model, entity, getFirstRow(keys));
    return path && offWhen(!path.isActivated, path.names.join('.'));
  };
  return {
    timeseries: {
      timeField: writeField(timeField),
      metaField: writeField(metaField),
      granularity: textOf(granularity) || undefined,
      ...(isBlank(granularity) && pick(row, bucketOptions)),
    },
    expireAfterSeconds: toNumber(expireAfterSeconds),
  };
};

const writeSharding = (job: ScriptJob, entity: Entity, indexes: readonly IndexDefinition[]): string | undefined => {
  const { model, options } = job;
  const container = indexById(model.buckets).get(entity.bucketId ?? '');
  const { key, hashed, unique, collation, numInitialChunks } = getFirstRow(entity.sharding);
  if (!container?.enableSharding) {
    const hasKey = !isBlank(key) || getOnServer(entity)?.shardKey !== undefined;
    return hasKey ? writeNote(job, getText('SCRIPTS___SHARDING_OFF', { name: getNameInDatabase(entity) })) : undefined;
  }
  if (typeof key !== 'string' || !key) return noteShardKey(job, container, entity);

  const field = entity.properties?.find(({ id, name }) => id === key || name === key);
  // If no document has the field, all documents would stay on one server for good.
  if (!field && key !== '_id' && !key.includes('.'))
    return commentLines(`The shard key "${key}" is no field any more.`);

  const [database, collection] = [container, entity].map(getNameInDatabase) as [string, string];
  const [name, kind] = [field ? getNameInDatabase(field) : key, hashed ? 'hashed' : 1];
  const isUnique = !hashed && unique === true;
  const locale = collation && collation !== 'null' ? { locale: collation } : undefined;
  const isIndexed =
    (name === '_id' && !hashed) || entity.timeseries === true || indexes.some((index) => beginsWith(index, name, kind));
  const index = {
    keys: new Map([[name, kind]]),
    options: { name: `${name}_${kind}`, unique: isUnique || undefined, collation: locale },
    isActivated: true,
    lost: undefined,
    unknownNames: [],
    faults: [],
  };
  const written = [
    // The server only makes this index itself while the collection is empty.
    ...(isIndexed ? [] : [writeIndex(collection, index, options.isUpdate)]),
    statement('sh.enableSharding', database),
    statement('sh.shardCollection', `${database}.${collection}`, { [name]: kind }, isUnique, {
      collation: locale,
      numInitialChunks: toNumber(numInitialChunks),
    }),
  ];
  return joinStatements([written.join('\n')], field?.isActivated !== false);
};

/** A shard key can't be changed back, so a collection is never sharded by a part of the one that it has on its server. */
const noteShardKey = (job: ScriptJob, container: Container, entity: Entity): string | undefined => {
  const { shardKey } = getOnServer(entity) ?? {};
  if (!shardKey) return undefined;

  const renamed = getRenamedFields(job.model, entity);
  const keys = new Map(shardKey.map(([path, kind]) => [renamed.get(path) ?? path, kind]));
  const [database, name] = [container, entity].map(getNameInDatabase) as [string, string];
  return writeNote(
    job,
    getText('SCRIPTS___SHARD_KEY_LEFT_OUT', { name }),
    statement('sh.enableSharding', database),
    statement('sh.shardCollection', `${database}.${name}`, keys, getFirstRow(entity.sharding)['unique'] === true),
  );
};

const beginsWith = ({ keys, isActivated, faults }: IndexDefinition, name: string, kind: unknown): boolean => {
  const [first] = keys;
  return isActivated && faults.length === 0 && first?.[0] === name && first[1] === kind;
};
