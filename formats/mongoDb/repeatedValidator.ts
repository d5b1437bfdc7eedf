import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { isRecord } from '../../model/objects.ts';
import { isOff, print } from '../writing/javaScript.ts';
import { getRenamedFields } from './renamedOnServer.ts';
import { getOnServer, mergeWithServer } from './validatorOnServer.ts';
import { getSchema, writeJsonSchemaValidator } from './writeValidator.ts';

/** An entity in its model. */
interface Described {
  readonly model: Model;
  readonly entity: TreeItem;
}

/**
 * The paths of all names in a validator that was read, if it is the one that the model itself would write. Then it says
 * nothing anew, though much of the model is lost in it: a validator has no references, and stops where a definition
 * contains itself.
 */
export const listRepeatedNames = (
  target: TargetConfigs,
  own: Described,
  read: Described,
): ReadonlySet<string> | undefined => {
  const onServer = getOnServer(read.entity);
  if (!onServer || onServer.isMissing) return undefined;
  const [written, told] = [own, read].map(({ model, entity }) => {
    const schema = writeJsonSchemaValidator(getSchema(target, model, entity as Entity), true);
    return mergeWithServer(schema, getOnServer(entity), getRenamedFields(model, entity as Entity)).validator;
  });
  return printWithoutNotes(written) === printWithoutNotes(told) ? new Set(listNames(told)) : undefined;
};

/** The server doesn't get the comments of a script. */
const printWithoutNotes = (validator: unknown): string =>
  print(validator).replaceAll(/("(?:[^"\\]|\\.)*")|\/\/.*|\/\*[^]*?\*\/|\s+/g, '$1');

const listNames = (schema: unknown, above = ''): readonly string[] =>
  listMembers(schema).flatMap(([keyword, value]) =>
    keyword === 'properties'
      ? listMembers(value).flatMap(([name, field]) => [`${above}/${name}`, ...listNames(field, `${above}/${name}`)])
      : [value].flat().flatMap((each) => listNames(each, above)),
  );

const listMembers = (value: unknown): readonly (readonly [string, unknown])[] =>
  value instanceof Map ? [...value] : isRecord(value) && !isOff(value) ? Object.entries(value) : [];
