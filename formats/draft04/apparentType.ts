/*
 * Checks the `type` keyword of a schema. `apparentType` names the type of the value, `toCandidate`
 * translates every declared type from the target's vocabulary, and `normalise` reduces the result
 * to names that `apparentType` can return. `fits` then compares the two sides, and `checkType`
 * reports the apparent type if they differ.
 */
import { markers } from '../../common/bson/markers.ts';
import { checkFeature } from '../../config/features/features.ts';
import { isRecord, ownValue } from '../../model/objects.ts';
import { fail, type Check, type Evaluation } from './evaluation.ts';

/** The type of a value, where a text with a marker counts as what it stands for. */
export const apparentType = (value: unknown): string => {
  // Null and arrays go first, since `typeof` calls both of them objects.
  if (value === null) return 'null';
  if (Array.isArray(value)) return 'array';
  // A number such as 5.0 can't be told from 5 and is an integer.
  if (typeof value === 'number') return Number.isInteger(value) ? 'integer' : 'number';
  if (typeof value !== 'string') return typeof value;
  return markedTypes.find(([marker]) => value.includes(marker))?.[1] ?? 'string';
};

/**
 * The first row whose marker occurs anywhere in the text decides, so the order of the rows matters
 * for texts that contain several.
 */
const markedTypes = [
  [markers.objectId, 'objectId'],
  [markers.date, 'date'],
  [markers.timestamp, 'timestamp'],
  [markers.regexp, 'regex'],
  [markers.binary, 'binary'],
  [markers.jsScope, 'JavaScript(w/scope)'],
  [markers.js, 'JavaScript'],
  [markers.minKey, 'minKey'],
  [markers.maxKey, 'maxKey'],
  [markers.integer32, 'integer'],
  [markers.integer64, 'integer'],
  [markers.double, 'number'],
  [markers.decimal128, 'number'],
] as const;

export const checkType: Check = (evaluation) => {
  const { inst, schema } = evaluation;
  // A schema without its own `type` accepts every value.
  if (!Object.hasOwn(schema, 'type')) return [];

  const apparent = apparentType(inst);
  return fits(evaluation, apparent) ? [] : fail(evaluation, 'type', { testedValue: apparent });
};

const fits = (evaluation: Evaluation, apparent: string): boolean => {
  const { type, multipleTypes, encrypt } = evaluation.schema;
  const allowed = [type]
    .flat()
    .flatMap((declared) => normalise(evaluation, toCandidate(evaluation, String(declared), apparent)));
  // Integers also fit the wider numeric names, so 5 passes where `number` is allowed.
  if (apparent === 'integer') return allowed.some((each) => ['integer', 'number', 'long', 'numeric'].includes(each));
  if (type === 'multiple') return [multipleTypes].flat().some((entry) => isRecord(entry) && entry['type'] === apparent);

  // An encrypted field may hold a binary or a string, whatever type it declares, if the target
  // supports encryption of fields.
  const isEncrypted = Boolean(encrypt) && checkFeature(evaluation.quorvelanParams.target, 'fieldLevelEncryption');
  return allowed.includes(apparent) || (isEncrypted && (apparent === 'binary' || apparent === 'string'));
};

const toCandidate = ({ schema, quorvelanParams }: Evaluation, declared: string, apparent: string): string => {
  const { parentTo, subtypes } = quorvelanParams.target.fieldConfiguration.parentChildMap;
  const parentType = ownValue(ownValue(subtypes, declared) ?? {}, String(schema['subtype']))?.parentType;
  const children = ownValue(parentTo, apparent === 'object' ? 'document' : apparent) ?? [];
  // If the declared type, or the parent of its subtype, is a child of the apparent type, the value
  // fits and its own type is returned.
  if (children.some((child) => child === declared || child === parentType)) return apparent;

  // If several JSON names share one target name, the last of them counts.
  const getJsonTypeByCode = (code: string | undefined) =>
    Object.entries(quorvelanParams.jsonNameMap ?? {}).findLast(([, each]) => each === code)?.[0];
  return getJsonTypeByCode(declared) ?? getJsonTypeByCode(parentType) ?? parentType ?? declared;
};

const normalise = ({ quorvelanParams: { target, jsonDataType } }: Evaluation, candidate: string): readonly string[] => {
  // `number` skips the lookup of a parent and keeps its name.
  const parent =
    candidate === 'number' ? undefined : ownValue(target.fieldConfiguration.parentChildMap.childOf, candidate);
  if (parent === 'document') return ['object'];
  if (parent === 'objectId' && target.target.link !== 'MONGODB') return ['string'];
  if (parent) return [parent];

  if (candidate === 'symbol') return ['string'];
  if (['minKey', 'maxKey', 'JavaScript', 'JavaScript(w/scope)'].includes(candidate)) return ['object'];
  if (jsonDataType !== 'JSON') return [candidate];
  // With "JSON", a regular expression may be a plain text or one with a marker.
  if (candidate === 'regex') return ['string', 'regex'];
  return ['objectId', 'date', 'timestamp', 'binary'].includes(candidate) ? ['string'] : [candidate];
};
