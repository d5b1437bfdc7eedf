import { compileAnyExpression } from '../../common/compileExpression.ts';
import { memoize } from '../../common/memoize.ts';
import type { Entity } from '../../model/entity.ts';
import type { TreeItem } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getFieldPaths } from '../../model/relationship.ts';
import { ownValue, textOf } from '../../model/objects.ts';
import { getName, getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { toPlainValues } from '../jsonSchema/texts.ts';
import { toCount, toFullNumber } from '../jsonSchema/validValues.ts';
import { writeCreateOptions } from '../mongoDb/writeCollection.ts';
import { describeIndexes, explainLostField, type IndexDefinition, refusedIndex } from '../mongoDb/writeIndexes.ts';
import { commentLines } from '../writing/comments.ts';
import { call, code, joinStatements, print, statement } from '../writing/javaScript.ts';
import type { ScriptWriter } from '../writing/writer.ts';
import { toValueOfType, writePattern, writeSchemas } from './writeSchemas.ts';

type Values = Readonly<Record<string, unknown>>;

/** Writes a module for each collection, which exports its model. */
export const mongooseWriter: ScriptWriter = {
  entity: (job, entity) => {
    const collection = getNameInDatabase(entity);
    const dialect = {
      describeScalar: (field: TreeItem, jsonType: string | undefined) => describeScalar(job.model, field, jsonType),
      writeRequired,
      unfitName: /\.|^(?:|__proto__|constructor|prototype|_doc)$/,
      getInnerOptions: (item: TreeItem) => ({ _id: false, ...describeStamps(item) }),
      fillsLists: true,
      hasParts: true,
      hasMaps: true,
      takesNull: true,
      hasDiscriminators: true,
    };
    const hasVersion = entity.properties?.some((field) => getNameInDatabase(field) === '__v');
    // Mongoose counts the versions of a document in a field that a closed collection refuses.
    const isClosed = entity.additionalProperties === false && !hasVersion;
    const options = {
      collection,
      ...(isClosed && { versionKey: false }),
      ...describeStamps(entity),
      ...describeStorage(job.model, entity),
    };
    const { name, statements } = writeSchemas(job, entity, { dialect, options });
    const described = describeIndexes(job.model, entity);
    const [indexes = [], refused = []] = [true, false].map((isTaken) =>
      described.filter(({ isActivated, faults }) => isActivated && (faults.length === 0) === isTaken),
    );
    const lostFields = new Set(described.flatMap(({ lost }) => lost ?? []));
    const writeIndex = ({ keys, options }: IndexDefinition) => statement(`${name}.index`, keys, options);
    const indexing = indexes.map(writeIndex);

    return joinStatements([
      statements.some((text) => /Schema\.Types\.(?:Int32|Double)\b/.test(text)) &&
        '// This needs Mongoose 8.9 or later.',
      'const mongoose = require("mongoose");\nconst { Schema } = mongoose;',
      statements.some((text) => text.includes('"set": fromTimestamp')) && fromTimestamp,
      statements.some((text) => text.includes('"required": isMissing(')) && isMissing,
      statements.some((text) => text.includes('"validate": isWithin(')) && isWithin,
      statements.some((text) => text.includes('"validate": isWhole')) && isWhole,
      ...statements,
      // A filter may contain values that only the shell knows by these names.
      indexing.some((text) => /\b(?:ObjectId|ISODate|Int32|Long|Double|Decimal128)\(/.test(text)) && shellNames,
      ...indexing,
      ...refused.map((index) =>
        commentLines([...index.faults.map((fault) => refusedIndex + fault), writeIndex(index)].join('\n')),
      ),
      ...[...lostFields].map((name) => commentLines(explainLostField(name))),
      `module.exports = mongoose.model(${print(getName(entity))}, ${name});\n`,
    ]);
  },
};

/** A default is only the time of the first save. Mongoose renews that of a field with this name. */
const describeStamps = ({ properties = [] }: TreeItem): Values => {
  const [created, updated] = ['createdAt', 'updatedAt'].map((name) =>
    properties.some((field) => getNameInDatabase(field) === name && field.now === true && field.isActivated !== false),
  );
  return updated ? { timestamps: created || { createdAt: false } } : {};
};

/** The first run of the program creates the collection, and its storage options can't be changed later. */
const describeStorage = (model: Model, entity: Entity) => {
  const { capped, size, max, timeseries, collation, expireAfterSeconds } = writeCreateOptions(model, entity);
  return { capped: capped === true ? { size, max } : undefined, timeseries, collation, expireAfterSeconds };
};

const shellNames = `const ObjectId = (text) => new mongoose.Types.ObjectId(text);
const ISODate = (text) => new Date(text);
const Decimal128 = (text) => mongoose.Types.Decimal128.fromString(text);
const [Int32, Long, Double] = [Number, BigInt, Number];`;

/**
 * Mongoose has no type for timestamps, and doesn't convert them to dates itself, neither as values nor as
 * "seconds,count".
 */
const fromTimestamp = `// Mongoose has no timestamps, and stores dates in their place. A validator that asks for timestamps refuses these.
const fromTimestamp = (value) => {
    const seconds = value?.t ?? /^(\\d+),\\d+$/.exec(value)?.[1];
    return seconds === undefined ? value : new Date(seconds * 1000);
};`;

/** A plain `required` also refuses empty texts, which a database takes. */
const isMissing = `const isMissing = (name) => function () {
    return this.get(name) == null;
};`;

/** Only the type for numbers of any kind knows limits. */
const isWithin = `const isWithin = ({ min = -Infinity, max = Infinity, values }) => (number) =>
    number == null || (number >= min && number <= max && (!values || values.some((value) => value == number)));`;

/** Whole numbers of any size, which the library's types for them either cut or store as long ones only. */
const isWhole = 'const isWhole = (number) => number == null || Number.isInteger(number);';

const writeRequired = (field: TreeItem, { type, match, minlength }: Values): unknown => {
  const isText = type !== undefined && print(type) === 'String';
  // Mongoose doesn't match empty texts with a pattern.
  const refusesEmpty =
    Number(minlength) > 0 ||
    (match !== undefined && compileAnyExpression(textOf(field.pattern) ?? '')?.test('') === false);
  return isText && !refusesEmpty ? call('isMissing', getNameInDatabase(field)) : true;
};

const describeScalar = (model: Model, field: TreeItem, jsonType: string | undefined) => {
  const isAnyWhole = field.quorvelanMeta?.untoldMode === field.mode && jsonType === 'integer';
  const ofMode = field.type === 'numeric' && !isAnyWhole ? ownValue(typesOfModes, textOf(field.mode) ?? '') : undefined;
  const type = ofMode ?? ownValue(typeNames, field.type ?? '');
  if (!type) return undefined;

  const parentId = textOf(field.foreignCollection) ?? getParents(model).get(field.id);
  const parent = indexById(model.collections).get(parentId ?? '');
  return {
    type: code(type),
    set: field.type === 'timestamp' ? code('fromTimestamp') : undefined,
    ref: parent && getName(parent),
    // Mongoose only generates an `_id` that is in the schema if this is set.
    auto: (field.type === 'objectId' && getNameInDatabase(field) === '_id' && !parent) || undefined,
    default: field.now === true ? code('Date.now') : toPlainValues(toValueOfType(field.default, jsonType)),
    ...(type === 'String' && {
      match: writePattern(field.pattern),
      minlength: toCount(field.minLength),
      maxlength: toCount(field.maxLength),
    }),
    ...(jsonType === 'number' || jsonType === 'integer' ? describeLimits(field, type, jsonType) : undefined),
    ...(isAnyWhole && { validate: code('isWhole') }),
    ...(type === 'String' && { enum: toValueOfType(field.enum, jsonType) }),
  };
};

const describeLimits = (field: TreeItem, type: string, jsonType: string): Values => {
  const [min, max] = [toFullNumber(field.minimum), toFullNumber(field.maximum)];
  const values = toValueOfType(field.enum, jsonType);
  const hasLimits = [min, max, values].some((limit) => limit !== undefined);
  const isBlind = [typesOfModes.integer32, typesOfModes.integer64, typesOfModes.double].includes(type);
  return {
    min,
    max,
    enum: values,
    ...(hasLimits && isBlind && { validate: call('isWithin', { min, max, values }) }),
  };
};

/** A field of a definition doesn't say which model it refers to, but the relationships of its users do. */
const getParents = memoize(
  ({ relationships = [] }: Model) =>
    new Map(
      relationships
        .filter(({ isActivated }) => isActivated !== false)
        .flatMap(({ childField, parentCollection = '' }) =>
          getFieldPaths(childField).map((path) => [path.at(-1) ?? '', parentCollection] as const),
        ),
    ),
);

/** A validator takes no whole number for a fraction, nor a short one for a long one. */
const typesOfModes = {
  integer32: 'Schema.Types.Int32',
  integer64: 'Schema.Types.BigInt',
  double: 'Schema.Types.Double',
  decimal128: 'Schema.Types.Decimal128',
};

const typeNames = {
  string: 'String',
  boolean: 'Boolean',
  numeric: 'Number',
  number: 'Number',
  integer: 'Number',
  date: 'Date',
  timestamp: 'Date',
  binary: 'Schema.Types.Buffer',
  objectId: 'Schema.Types.ObjectId',
};
