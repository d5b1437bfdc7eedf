/*
 * Writes Ottoman code for one kind of document: an import, the schema statements and an export of
 * the model. The schemas come from the writer shared with Mongoose, which is given
 * `describeScalar` for the options that differ here. The entity's own marks then supply the
 * options of the model.
 */
import type { TreeItem } from '../../model/field.ts';
import { getProperty, ownValue, textOf } from '../../model/objects.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { toCount, toFullNumber } from '../jsonSchema/validValues.ts';
import { toValueOfType, writePattern, writeSchemas } from '../mongoose/writeSchemas.ts';
import { code, joinStatements, statement } from '../writing/javaScript.ts';
import type { ScriptWriter } from '../writing/writer.ts';

/** Writes a module for each kind of document, which exports its model. */
export const ottomanWriter: ScriptWriter = {
  entity: (job, entity) => {
    const { name, statements } = writeSchemas(job, entity, { dialect: { describeScalar, isInnerBare: true } });
    // The first field marked `key` gives `idKey`, and the first marked `documentKind` gives
    // `modelKey`. Without such a field the option is undefined.
    const [idKey, modelKey] = ['key', 'documentKind'].map((mark) => {
      const field = entity.properties?.find((each) => getProperty(each, mark) === true);
      return field && getNameInDatabase(field);
    });
    // All documents of a bucket are in one place: these servers have no scopes and collections.
    const options = { scopeName: '_default', collectionName: '_default', idKey, modelKey };

    return joinStatements([
      'const { Schema, model } = require("ottoman");',
      ...statements,
      `module.exports = ${statement('model', getNameInDatabase(entity), code(name), options)}\n`,
    ]);
  },
};

const describeScalar = (field: TreeItem, jsonType = '') => {
  const type = ownValue(typeNames, jsonType);
  // Types outside `typeNames`, such as objects and arrays, get no description from here.
  if (!type) return undefined;

  const pattern = textOf(field.pattern);
  const regexp = writePattern(pattern);
  // Limits are added by type, since spreading `false` adds nothing: a Boolean has only its type
  // and default.
  return {
    type: code(type),
    default: toValueOfType(field.default, jsonType),
    ...(type === 'String' && {
      enum: toValueOfType(field.enum, jsonType),
      minLength: toCount(field.minLength),
      maxLength: toCount(field.maxLength),
      validator: regexp && { regexp, message: `${getNameInDatabase(field)} must match ${pattern}` },
    }),
    ...(type === 'Number' && {
      intVal: jsonType === 'integer' || undefined,
      min: toFullNumber(field.minimum),
      max: toFullNumber(field.maximum),
    }),
  };
};

/**
 * Two JSON types become `Number`; `intVal` keeps integers apart from other numbers.
 */
const typeNames = { string: 'String', number: 'Number', integer: 'Number', boolean: 'Boolean' };
