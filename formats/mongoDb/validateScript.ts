/*
 * Parses a script with acorn, reduces its top-level statements to a list of calls with plain
 * parameters, and runs a set of checks over that list. Each check looks at one call and picks
 * those it knows by the method's name. What it returns becomes messages with the line of the call.
 * Indexes that were left out exist only as comments, which the parser drops, so these are searched
 * for in the text instead.
 */
import { type Expression, parse, type SpreadElement, type Statement } from 'acorn';
import { isRecord, recordOrEmpty } from '../../model/objects.ts';
import { findIndexFaults } from '../../config/values/checks/indexKeys.ts';
import type { ScriptMessage } from '../writing/writer.ts';
import { refusedIndex } from './writeIndexes.ts';

type Values = Readonly<Record<string, unknown>>;

/** Reports what a server would refuse in a script, or understand differently. The script is only read, never run. */
export const validateMongoDbScript = (script: string): readonly ScriptMessage[] => [
  ...runChecks(script, [checkDatabase, checkIndex, checkEncryption, checkTimeSeries]),
  ...listRefusedIndexes(script),
];

/** Indexes that were left out as comments. */
const listRefusedIndexes = (script: string): readonly ScriptMessage[] =>
  script.split('\n').flatMap((line, place) => {
    // The text behind the mark is the reason. A line without the mark has no second part, and
    // gives no message.
    const [, fault] = line.split(`// ${refusedIndex}`);
    return fault ? [{ type: 'error', title: fault, label: `Line ${place + 1}` } as const] : [];
  });

/** Checks a script of plain validators. Only their own braces begin a line. */
export const validateValidators = (script: string): readonly ScriptMessage[] =>
  runChecks(script.replace(/^\{/gm, 'runCommand({ validator: {').replace(/^\}$/gm, '} });'), [checkEncryption]);

const runChecks = (script: string, checks: readonly Check[]): readonly ScriptMessage[] => {
  let calls: readonly Call[];
  try {
    // Nothing is read inside of blocks, conditions or functions. In a chain, the last call counts:
    // db.getCollection('a').createIndex(keys) is read as "createIndex" with its own parameters.
    calls = (parse(script, { ecmaVersion: 'latest', locations: true }).body as Statement[]).flatMap(readCall);
  } catch (error) {
    if (!(error instanceof SyntaxError)) throw error;
    // A script that can't be parsed gets this one message and no checks, as there are no calls to
    // look at.
    return [{ type: 'error', title: error.message }];
  }

  // Messages are grouped by check, and within a check they follow the script. The check itself
  // decides the type by identity, so a wrapped `checkDatabase` would report errors instead of
  // warnings.
  return checks.flatMap((check) =>
    calls.flatMap((call, place) =>
      check(call, place)
        .filter((title) => title !== false)
        .map((title) => ({ type: check === checkDatabase ? 'warning' : 'error', title, label: `Line ${call.line}` })),
    ),
  );
};

interface Call {
  readonly method: string;
  readonly parameters: readonly unknown[];
  readonly line: number | undefined;
}

const readCall = (statement: Statement): readonly Call[] => {
  if (statement.type !== 'ExpressionStatement' || statement.expression.type !== 'CallExpression') return [];

  const { callee, arguments: parameters, loc } = statement.expression;
  const named = callee.type === 'MemberExpression' ? callee.property : callee;
  return named.type === 'Identifier'
    ? [{ method: named.name, parameters: parameters.map(readValue), line: loc?.start.line }]
    : [];
};

/** Computed values aren't evaluated. They count as given. */
const readValue = (node: Expression | SpreadElement | null): unknown => {
  if (node?.type === 'Literal') return node.value;
  if (node?.type === 'ArrayExpression') return node.elements.map(readValue);
  // True stands for whatever can't be read, so a key id such as [UUID('ab')] becomes [true] and
  // isn't reported as lacking. A negative number is an operator with its operand to the parser, so
  // -1 becomes true as well.
  if (node?.type !== 'ObjectExpression') return true;

  return Object.fromEntries(
    node.properties.flatMap((member) =>
      member.type === 'Property'
        ? [[member.key.type === 'Identifier' ? member.key.name : readValue(member.key), readValue(member.value)]]
        : [],
    ),
  );
};

/**
 * False stands for a condition that found nothing, and `runChecks` drops it. The place counts the
 * calls that were read, from 0, not the lines.
 */
type Check = (call: Call, place: number) => readonly (string | false)[];

const checkDatabase: Check = ({ method, parameters: [name] }, place) => [
  place === 0 &&
    method !== 'use' &&
    'No database is chosen, so this goes to the one that the shell is in. Put the collection into a database.',
  method === 'use' &&
    !/^[^/\\. "$*<>:|?]{1,63}$/.test(String(name)) &&
    `"${String(name)}" can't be the name of a database.`,
];

const checkIndex: Check = ({ method, parameters }) => {
  if (method !== 'createIndex' && method !== 'updateIndex') return [];

  // createIndex(keys, options) and updateIndex(name, keys, options) agree only at their end. With
  // two parameters, updateIndex would have its collection's name taken for the keys.
  const [keys, options] = parameters.slice(-2);
  const { unique, sparse, partialFilterExpression, expireAfterSeconds } = recordOrEmpty(options);
  const faults = findIndexFaults({
    kinds: Object.values(recordOrEmpty(keys)),
    isWildcard: Object.keys(recordOrEmpty(keys)).some((path) => path.endsWith('$**')),
    isUnique: unique === true,
    isSparse: sparse === true,
    isPartial: partialFilterExpression !== undefined,
    expires: expireAfterSeconds !== undefined,
  });
  return Object.values(faults).filter((fault) => fault !== undefined);
};

const checkEncryption: Check = ({ method, parameters }) => {
  const { validator } = recordOrEmpty(method === 'runCommand' ? parameters[0] : parameters[1]);
  const check = (schema: Values, inherited: Values, name: string): readonly (string | false)[] => {
    // Metadata goes down to all fields below, and a nearer level overrides a farther one. What
    // "encrypt" says itself overrides both.
    const metadata = { ...inherited, ...recordOrEmpty(schema['encryptMetadata']) };
    if (!isRecord(schema['encrypt'])) {
      return Object.entries(recordOrEmpty(schema['properties'])).flatMap(([key, field]) =>
        check(recordOrEmpty(field), metadata, key),
      );
    }
    const { keyId, algorithm, bsonType }: Values = { ...metadata, ...schema['encrypt'] };
    // Deterministic encryption needs one type, given by name. A list such as ['string'] or no type
    // at all therefore counts as not comparable, like the types named here.
    const isComparable =
      typeof bsonType === 'string' && !['double', 'decimal', 'bool', 'object', 'array'].includes(bsonType);
    return [
      (!keyId || !algorithm) && `The encrypted field "${name}" needs a key id and an algorithm.`,
      String(algorithm).endsWith('Deterministic') &&
        !isComparable &&
        `The type of "${name}" can only be encrypted by the random algorithm.`,
    ];
  };
  return check(recordOrEmpty(recordOrEmpty(validator)['$jsonSchema']), {}, '');
};

const checkTimeSeries: Check = ({ method, parameters: [name, options] }) => {
  const { timeseries } = recordOrEmpty(options);
  if (method !== 'createCollection' || !isRecord(timeseries)) return [];

  const { timeField, metaField } = timeseries;
  // An absent field joins as an empty text, so one test for a dot covers both names: 'at' and
  // 'meta.id' give 'at,meta.id', which is reported.
  return [
    !timeField && `The time series "${String(name)}" needs a time field.`,
    metaField !== undefined &&
      (metaField === timeField || metaField === '_id') &&
      'The meta field can be neither the time field nor "_id".',
    [timeField, metaField].join().includes('.') &&
      'The time field and the meta field must stand at the top of the document.',
  ];
};
