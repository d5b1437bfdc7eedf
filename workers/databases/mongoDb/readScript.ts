/*
 * Turns a script for the MongoDB shell into commands for the driver without running it. Each
 * parsed statement is reduced to one call, whose dotted name selects the command and whose
 * arguments are read as plain values. Statements are handled in order, because `use` and
 * `sh.enableSharding` change how later ones are read. Calls on `db` or `sh` themselves are tried
 * first, then calls on a collection. What fits neither is reported by its line instead of failing.
 */
import type { AnyNode, CallExpression } from 'acorn';
import type { Document } from 'mongodb';
import { findCall, getDottedName, parseScript, readMembers, readValue } from '../../../formats/writing/readValues.ts';
import { shellValues } from './shellValues.ts';

export type StepKind = 'collection' | 'view' | 'command' | 'index' | 'sharding' | 'insert';

export interface Step {
  readonly kind: StepKind;
  readonly database: string;
  /** The first member has the name of the command and its subject. */
  readonly command: Document;
  /** Whether it updates existing objects. */
  readonly isUpdate?: boolean;
}

/** The commands for the statements of a script, and the lines of statements that aren't commands. */
export const readScript = (script: string, usualDatabase: string) => {
  const steps: Step[] = [];
  // Holds 0 for a statement that the parser gave no location.
  const skippedLines: number[] = [];
  let database = usualDatabase;
  let isShardingEnabled = false;

  // `use shop` isn't JavaScript, so it becomes `use("shop");` before parsing. The pattern stays
  // within one line, which keeps the reported line numbers right.
  for (const statement of parseScript(script.replace(/^[ \t]*use ([\w-]+);?[ \t]*$/gm, 'use("$1");')).body) {
    // The only function in scripts is `updateIndex`.
    if (statement.type === 'FunctionDeclaration') continue;

    const isConditional = statement.type === 'IfStatement';
    const call = findCall(isConditional ? statement.consequent : statement);
    const name = call ? getDottedName(call.callee) : '';
    if (call && name === 'use') {
      database = String(readArguments(call)[0]);
      // Sharding is enabled for each database, so the next `sh.enableSharding` has to become a
      // step again.
      isShardingEnabled = false;
      continue;
    }
    // The statement is repeated before each sharded collection.
    if (name === 'sh.enableSharding' && isShardingEnabled) continue;
    // This must follow the check above: the first call sets the flag and still becomes a step,
    // while a repeated one is dropped without counting as skipped.
    isShardingEnabled ||= name === 'sh.enableSharding';

    const step = call && (readOfDatabase(name, call) ?? readOfCollection(name, call));
    // An empty name only matters once a step needs it. Sharding commands go to `admin` in any
    // case.
    if (step && !database && step.kind !== 'sharding') throw new Error(noDatabase);
    if (step)
      steps.push({
        ...step,
        ...(isConditional && { isUpdate: true }),
        database: step.kind === 'sharding' ? 'admin' : database,
      });
    else if (statement.type !== 'EmptyStatement') skippedLines.push(statement.loc?.start.line ?? 0);
  }
  return { steps, skippedLines };
};

const noDatabase = 'The script names no database. Put the collection into one, or name one in the connection.';

type Read = Omit<Step, 'database'> | undefined;

const readArguments = (call: CallExpression): readonly Document[] =>
  call.arguments.map((argument) => readValue(argument, shellValues) as Document);

/**
 * A map keeps the keys in the order of the script, which matters for an index. A plain object
 * would move a key like `5` to the front. Without a node the map is empty.
 */
const readKeys = (node: AnyNode | undefined) => new Map(node && readMembers(node, shellValues));

const readOfDatabase = (name: string, call: CallExpression): Read => {
  // Calls for users and roles end here, before their arguments are read, and so count as skipped.
  if (!/^(db|sh)\.\w+$/.test(name) || /User|Role/.test(name)) return undefined;

  const [first = {}, second, third, fourth] = readArguments(call);
  switch (name) {
    case 'db.createCollection':
      // The name has to come first, since the server takes the first member as the command:
      // `createCollection("a", { capped: true })` gives `{ create: "a", capped: true }`.
      return { kind: 'collection', command: { create: first, ...second } };
    case 'db.createView':
      return { kind: 'view', command: { create: first, viewOn: second, pipeline: third, ...fourth } };
    case 'db.runCommand':
      return { kind: 'command', command: first };
    case 'sh.enableSharding':
      return { kind: 'sharding', command: { enableSharding: first } };
    case 'sh.shardCollection':
      return {
        kind: 'sharding',
        command: { shardCollection: first, key: readKeys(call.arguments[1]), unique: Boolean(third), ...fourth },
      };
    default:
      return undefined;
  }
};

const readOfCollection = (name: string, call: CallExpression): Read => {
  if (name === 'updateIndex') {
    const [collection, , options] = readArguments(call);
    return { ...readIndex(collection, call.arguments[1], options), isUpdate: true };
  }
  // The first group is greedy: `db.shop.orders.insertOne` gives `shop.orders` and `insertOne`. A
  // chain such as `db.orders.find().sort` doesn't match, because of its parentheses.
  const [, written, method] = /^db\.(getCollection\(\)|[^(?]+)\.(\w+)$/.exec(name) ?? [];
  const holder = call.callee.type === 'MemberExpression' ? call.callee.object : undefined;
  if (!written || !holder) return undefined;

  const collection = holder.type === 'CallExpression' ? readArguments(holder)[0] : written;
  const [first, options] = readArguments(call);
  switch (method) {
    case 'createIndex':
      return readIndex(collection, call.arguments[0], options);
    case 'insert':
    case 'insertOne':
    case 'insertMany':
      // Flattening by one level gives a list in both cases: a single document is wrapped, and an
      // array of documents stays as it is. Arrays inside documents aren't touched.
      return { kind: 'insert', command: { insert: collection, documents: [first].flat() } };
    default:
      return undefined;
  }
};

const readIndex = (collection: unknown, keys: AnyNode | undefined, options: Document | undefined) => {
  const key = readKeys(keys);
  // The command needs a name. Keys `{ a: 1, b: -1 }` give `a_1_b_-1`, unless the options bring a
  // name, which wins because they are spread last.
  const index = { key, name: [...key].flat().join('_'), ...options };

  return { kind: 'index', command: { createIndexes: collection, indexes: [index] } } as const;
};
