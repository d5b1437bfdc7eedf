/*
 * Holds the checks for the validation keywords, grouped by the kind of value they apply to. A
 * check takes an evaluation, which carries the value, the schema node and the paths to both, and
 * returns a list of errors that is empty if the value passes. Checks that lead to a schema further
 * down build a new evaluation and give it to the `run` function that the evaluation carries, so
 * nothing here needs to import the walker. Object members are checked outside the groups, because
 * three keywords have to be judged in one pass.
 */
import { boundedMatch } from '../../common/boundedMatch.ts';
import { checkFeature } from '../../config/features/features.ts';
import { isRecord, listOrEmpty, ownValue, recordOrEmpty } from '../../model/objects.ts';
import { fail, type Check, type Errors, type Evaluation, type Schema, type ValidationError } from './evaluation.ts';
import { formats } from './formats.ts';

/** The checks by keyword. Errors come in this order. */
export type Checks<Instance> = Readonly<Record<string, Check<Instance>>>;

interface Descent {
  readonly schema: unknown;
  /** The steps from the node to the schema below it. */
  readonly scope: string;
  /** The part of the value that is checked, and the step to it. */
  readonly part?: readonly [value: unknown, step: string];
}

/**
 * The paths grow by plain text. `scope` gets its slash here, but the step in `part` is added as it
 * is and must bring its own slash or brackets. Without `part` the value and its path stay the same
 * and just the schema path grows, as for the branches of `allOf`.
 */
const descend = (evaluation: Evaluation, { schema, scope, part = [evaluation.inst, ''] }: Descent): Errors =>
  evaluation.run({
    ...evaluation,
    inst: part[0],
    schema: recordOrEmpty(schema),
    resolutionScope: `${evaluation.resolutionScope}/${scope}`,
    instanceContext: evaluation.instanceContext + part[1],
  });

/** The same text for values that are equal, in whatever order their members stand. */
const toFingerprint = (value: unknown): string => {
  // Elements keep their order, because [1,2] and [2,1] are different values.
  if (Array.isArray(value)) return `[${value.map(toFingerprint).join()}]`;
  // Quotes keep the text "1" apart from the number 1, and keep a comma or bracket inside a text
  // from looking like structure.
  if (!isRecord(value)) return typeof value === 'string' ? JSON.stringify(value) : String(value);

  const members = Object.keys(value).map((key) => `${JSON.stringify(key)}:${toFingerprint(value[key])}`);
  // The members are sorted after they have become text, so {b: 1, a: 2} and {a: 2, b: 1} both give
  // {"a":2,"b":1}.
  return `{${members.sort().join()}}`;
};

/**
 * Takes its arguments in two steps so that the result can be handed straight to `map` or
 * `flatMap`, whose index becomes the last step of the schema path, as in `anyOf/0`.
 */
const runBranch = (evaluation: Evaluation, keyword: string) => (schema: unknown, index: number) =>
  descend(evaluation, { schema, scope: `${keyword}/${index}` });

/**
 * A branch is named by its `$ref`, else by its `id`, else by its place counted from 1, so a second
 * branch with neither is `sub-schema-2`. If two branches share a name, the errors of the later one
 * stay.
 */
const byKey = (schemas: readonly unknown[], errors: readonly Errors[]) =>
  Object.fromEntries(
    schemas
      .map(recordOrEmpty)
      .map(({ $ref, id }, index) => [String($ref ?? id ?? `sub-schema-${index + 1}`), errors[index] ?? []]),
  );

const fitsNone = 'does not validate against any of these schemas';

export const generalChecks: Checks<unknown> = {
  enum: (evaluation) => {
    const { schema, inst } = evaluation;
    // Fingerprints compare objects and arrays by content, where `includes` on the values
    // themselves would compare them by identity.
    return listOrEmpty(schema['enum']).map(toFingerprint).includes(toFingerprint(inst))
      ? []
      : fail(evaluation, 'enum', { testedValue: inst });
  },
  allOf: (evaluation) => listOrEmpty(evaluation.schema['allOf']).flatMap(runBranch(evaluation, 'allOf')),
  anyOf: (evaluation) => {
    const schemas = listOrEmpty(evaluation.schema['anyOf']);
    const errors: Errors[] = [];
    // A loop rather than `map`, so that the branches after the first one that passes are not run.
    // When the loop ends without a return, `errors` has an entry for each branch. With no branches
    // it does nothing and the check fails.
    for (const [index, schema] of schemas.entries()) {
      errors.push(runBranch(evaluation, 'anyOf')(schema, index));
      if (errors[index]?.length === 0) return [];
    }
    return fail(evaluation, 'anyOf', {
      kind: 'SubSchemaValidationError',
      desc: `${fitsNone}; it must validate against at least one`,
      subSchemaValidationErrors: byKey(schemas, errors),
    });
  },
  oneOf: (evaluation) => {
    const schemas = listOrEmpty(evaluation.schema['oneOf']);
    // Unlike in `anyOf`, no branch can be left out, because a second one that passes is an error
    // too.
    const errors = schemas.map(runBranch(evaluation, 'oneOf'));
    const passed = errors.flatMap(({ length }, index) =>
      length === 0 ? [`${evaluation.resolutionScope}/oneOf/${index}`] : [],
    );
    if (passed.length === 1) return [];

    const problem =
      passed.length === 0 ? fitsNone : `validates against more than one of these schemas (${passed.join(',')})`;
    // The errors of the branches are added just when none passed. When several passed, the
    // description lists their schema paths instead.
    return fail(evaluation, 'oneOf', {
      kind: 'SubSchemaValidationError',
      desc: `${problem}; must validate against one and only one of them`,
      ...(passed.length === 0 && { subSchemaValidationErrors: byKey(schemas, errors) }),
    });
  },
  // The errors from below are counted and then dropped, because failing there is what makes the
  // value pass here.
  not: (evaluation) =>
    descend(evaluation, { schema: evaluation.schema['not'], scope: 'not' }).length > 0
      ? []
      : fail(evaluation, 'not', { desc: 'validates against this schema; must NOT validate against this schema' }),
};

/** The checks of an upper and a lower limit for some measure of a value. */
const limits = <Instance>(
  [most, least]: readonly [string, string],
  kind: NonNullable<ValidationError['kind']>,
  measure: (instance: Instance) => number,
): Checks<Instance> => {
  // With a sign of -1 "greater than" turns into "less than", so one comparison serves both limits:
  // `minItems` 2 and a length of 1 give -1 > -2, an error. A measure equal to the limit passes,
  // and a limit that is not a number is ignored.
  const check =
    (keyword: string, sign: number): Check<Instance> =>
    (evaluation) => {
      const testedValue = measure(evaluation.inst);
      const limit = evaluation.schema[keyword];
      return typeof limit === 'number' && sign * testedValue > sign * limit
        ? fail(evaluation, keyword, { kind, testedValue })
        : [];
    };
  return { [most]: check(most, 1), [least]: check(least, -1) };
};

export const arrayChecks: Checks<readonly unknown[]> = {
  items: (evaluation) => {
    const { items, additionalItems } = evaluation.schema;
    return evaluation.inst.flatMap((element, index) => {
      const part = [element, `[${index}]`] as const;
      // A single schema applies to each element, and the schema path has no index. A list of
      // schemas goes by position, and elements past its end are checked against `additionalItems`.
      if (!Array.isArray(items)) return descend(evaluation, { schema: items, scope: 'items', part });
      return index < items.length
        ? descend(evaluation, { schema: items[index], scope: `items/${index}`, part })
        : descend(evaluation, { schema: additionalItems, scope: 'additionalItems', part });
    });
  },
  additionalItems: (evaluation) => {
    const {
      inst,
      schema: { items, additionalItems },
    } = evaluation;
    // Matters just where `items` is a list: with two schemas, a third element makes 3 > 2 and
    // gives one error for the whole array.
    if (additionalItems !== false || !Array.isArray(items) || inst.length <= items.length) return [];
    return fail(evaluation, 'additionalItems', {
      kind: 'ArrayValidationError',
      constraintValue: undefined,
      desc: `array length (${inst.length}) is greater than "items" length (${items.length}) and "additionalItems" is false`,
    });
  },
  ...limits<readonly unknown[]>(['maxItems', 'minItems'], 'ArrayValidationError', ({ length }) => length),
  uniqueItems: (evaluation) => {
    const fingerprints = evaluation.schema['uniqueItems'] === true ? evaluation.inst.map(toFingerprint) : [];
    // For a repeated key the map keeps the last index. With a, b, a it holds a→2 and b→1, so index
    // 0 is reported and index 2 is not. Looking up fingerprints also spares comparing all pairs.
    const lastPlaces = new Map(fingerprints.map((fingerprint, index) => [fingerprint, index]));
    return fingerprints.flatMap((fingerprint, index) =>
      lastPlaces.get(fingerprint) === index
        ? []
        : fail(evaluation, 'uniqueItems', { kind: 'ArrayValidationError', desc: `failed at index ${index}` }),
    );
  },
};

const kind = 'NumericValidationError';

/**
 * Makes the checks for a limit and for the boolean flag beside it, with the same use of the sign
 * as in `limits`. A missing limit becomes NaN, which no number is beyond.
 */
const bound = (keyword: string, flag: string, sign: number): Checks<number> => {
  const isBeyond = ({ inst, schema }: Evaluation<number>) => sign * inst > sign * Number(schema[keyword]);
  return {
    [keyword]: (evaluation) =>
      isBeyond(evaluation) ? fail(evaluation, keyword, { kind, testedValue: evaluation.inst }) : [],
    [flag]: (evaluation) => {
      const { inst, schema } = evaluation;
      // The flag also fails for values beyond the limit, not just on it. With a maximum of 1 and
      // the flag set, 2 gives two errors and 1 gives one.
      const isWrong = schema[flag] === true && (isBeyond(evaluation) || inst === schema[keyword]);
      return isWrong ? fail(evaluation, flag, { kind, constraintValue: schema[keyword], testedValue: inst }) : [];
    },
  };
};

export const numberChecks: Checks<number> = {
  // The quotient has to be whole: 7.5 / 2.5 is 3 and passes. A divisor of 0 gives Infinity or NaN,
  // and neither is an integer, so the check fails.
  multipleOf: (evaluation) =>
    Number.isInteger(evaluation.inst / Number(evaluation.schema['multipleOf']))
      ? []
      : fail(evaluation, 'multipleOf', { kind, testedValue: evaluation.inst }),
  ...bound('maximum', 'exclusiveMaximum', 1),
  ...bound('minimum', 'exclusiveMinimum', -1),
};

/**
 * Lengths are counted in UTF-16 units, so a character outside the basic plane, such as an emoji,
 * counts as 2.
 */
export const stringChecks: Checks<string> = {
  ...limits<string>(['maxLength', 'minLength'], 'StringValidationError', ({ length }) => length),
  // An answer other than exactly `false` is no error.
  pattern: (evaluation) =>
    boundedMatch(String(evaluation.schema['pattern']), evaluation.inst) === false
      ? fail(evaluation, 'pattern', { kind: 'StringValidationError', testedValue: evaluation.inst })
      : [],
  format: (evaluation) => {
    const desc = describeWrongFormat(evaluation);
    return desc === null
      ? []
      : fail(evaluation, 'format', { kind: 'FormatValidationError', testedValue: evaluation.inst, desc });
  },
};

const describeWrongFormat = ({ inst, schema }: Evaluation<string>): string | null => {
  // A format for which the table has no entry accepts the value.
  const format = ownValue(formats, String(schema['format']));
  return !format || format.accepts(inst) ? null : format.desc;
};

export const objectChecks: Checks<Schema> = {
  ...limits<Schema>(['maxProperties', 'minProperties'], 'ObjectValidationError', (inst) => Object.keys(inst).length),
  required: (evaluation) => {
    const { inst, schema, quorvelanParams } = evaluation;
    const patterns = checkFeature(quorvelanParams.target, 'velmarixHasRequiredPatternField')
      ? recordOrEmpty(schema['patternProperties'])
      : {};
    // With the feature, a required name that is also a key of `patternProperties` is met by a
    // member that matches it: `^a` is met by `ab`. Otherwise the object itself must have the name.
    const isThere = (name: string) =>
      Object.hasOwn(patterns, name)
        ? Object.keys(inst).some((key) => boundedMatch(name, key))
        : Object.hasOwn(inst, name);
    const missing = listOrEmpty(schema['required']).filter((name) => !isThere(String(name)));
    return missing.length > 0
      ? fail(evaluation, 'required', { kind: 'ObjectValidationError', desc: `missing: ${missing.join(',')}` })
      : [];
  },
  dependencies: (evaluation) =>
    Object.entries(recordOrEmpty(evaluation.schema['dependencies'])).flatMap(([name, needed]) => {
      const { inst } = evaluation;
      if (!Object.hasOwn(inst, name)) return [];
      // A schema here applies to the whole object, not to the member that calls for it, though the
      // path in the errors ends with that member.
      if (!Array.isArray(needed))
        return descend(evaluation, { schema: needed, scope: `dependencies/${name}`, part: [inst, `/${name}`] });

      const missing = needed.filter((other) => !Object.hasOwn(inst, other));
      if (missing.length === 0) return [];
      return fail(evaluation, 'dependencies', {
        kind: 'ObjectValidationError',
        constraintValue: { key: needed },
        desc: `missing: ${missing.join(',')}`,
      });
    }),
};

/**
 * Checks "properties", "patternProperties" and "additionalProperties" together: the last is for members that the others
 * don't name.
 */
export const checkMembers: Check<Schema> = (evaluation) => {
  const { properties, patternProperties, additionalProperties } = evaluation.schema;
  return Object.entries(evaluation.inst).flatMap(([name, value]) => {
    const part = [value, `/${name}`] as const;
    const own = ownValue(recordOrEmpty(properties), name);
    // A member can be checked several times: by the schema of its own name and by that of each
    // pattern that matches.
    const descents = [
      ...(own === undefined ? [] : [{ schema: own, scope: `properties/${name}`, part }]),
      ...Object.entries(recordOrEmpty(patternProperties))
        .filter(([pattern]) => boundedMatch(pattern, name))
        .map(([pattern, schema]) => ({ schema, scope: `patternProperties/${pattern}`, part })),
    ];
    // A match takes the member out of the reach of `additionalProperties`, even if the matching
    // schema then finds errors.
    if (descents.length > 0) return descents.flatMap((descent) => descend(evaluation, descent));
    if (additionalProperties !== false)
      return descend(evaluation, { schema: additionalProperties, scope: 'additionalProperties', part });

    return fail(evaluation, 'additionalProperties', {
      kind: 'ObjectValidationError',
      constraintValue: undefined,
      testedValue: name,
      desc: `property "${name}" not allowed by "properties" or by "patternProperties" and "additionalProperties" is false`,
    });
  });
};
