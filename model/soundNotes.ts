/*
 * Drops from an item's notes those whose values fail the check that is registered under their
 * name. Small predicates for texts, lists and records are combined into larger ones, and one map
 * ties note names to them. A name that the map lacks stays whatever its value is, since its lookup
 * gives undefined and not false.
 */
import { isRecord, isTextList, omit } from './objects.ts';

type Check = (value: unknown) => boolean;

/**
 * The notes of an item, without those that have another shape than the application gives them. No person has written them,
 * so nobody's work is lost.
 */
export const withSoundNotes = (notes: Readonly<Record<string, unknown>>): Readonly<Record<string, unknown>> =>
  omit(
    notes,
    Object.keys(notes).filter((name) => checks.get(name)?.(notes[name]) === false),
  );

const isText: Check = (value) => typeof value === 'string';

const recordOf = (isSound: Check): Check => {
  return (value) => isRecord(value) && Object.values(value).every(isSound);
};

/**
 * An empty list passes, as an empty record does above, since `every` holds where there is nothing
 * to test.
 */
const listOf = (isSound: Check): Check => {
  return (value) => Array.isArray(value) && value.every(isSound);
};

/**
 * Required members are tested even when absent, so a missing text fails; optional ones may be
 * undefined. Other keys don't matter. As `schemaOfType`, { name: 'a' } passes, and { name: 'a',
 * bucketId: 3 } fails.
 */
const recordWith = (
  members: Readonly<Record<string, Check>>,
  optional: Readonly<Record<string, Check>> = {},
): Check => {
  return (value) =>
    isRecord(value) &&
    Object.entries(members).every(([name, isSound]) => isSound(value[name])) &&
    Object.entries(optional).every(([name, isSound]) => value[name] === undefined || isSound(value[name]));
};

/**
 * Built while the module loads, so the helpers that it calls have to be defined above it.
 * `withSoundNotes` may precede it, as it reads the map only when called.
 */
const checks: ReadonlyMap<string, Check> = new Map([
  ...`namingConvention displayNameFromField vodaravoRootReferenceId vodaravoOriginalReferenceId movedFrom definedFrom
    nameInTexts lostColumn namespaceOfType untoldType untoldMode addressOfFile dialect lastReading`
    .split(/\s+/)
    .map((name) => [name, isText] as const),
  ...['lostNames', 'lostFunctions', 'takenNames', 'keyOrder', 'vodaravoFieldRelativePath'].map(
    (name) => [name, isTextList] as const,
  ),
  ['validationErrors', isRecord],
  ['importedWorkbooks', isRecord],
  ['apiSources', recordOf(recordOf((isTaken) => typeof isTaken === 'boolean'))],
  ['missingFields', recordOf(isText)],
  ['formerIds', recordOf(isText)],
  ['sourceDigests', recordOf((notes) => isText(notes) || recordOf(isText)(notes))],
  ['schemaOfType', recordWith({ name: isText }, { bucketId: isText })],
  ['restingDifferences', listOf(recordWith({ id: isText }))],
  ['restingRelationships', listOf(recordWith({ id: isText, name: isText }))],
  [
    'validatorOnServer',
    recordWith(
      {},
      {
        name: isText,
        databaseName: isText,
        fieldNames: recordOf(isText),
        deviations: listOf(recordWith({ path: isTextList })),
        shardKey: listOf((entry) => Array.isArray(entry) && isText(entry[0])),
      },
    ),
  ],
]);
