/*
 * Turns a script into commands and sends them one at a time, grouped by kind and not in the order
 * of the text. applyScript parses the script, puts the joined inserts behind the other steps and
 * hands each step to run, which returns how many documents were refused as duplicates. The set of
 * existing places connects the passes: once a collection was found to exist, its steps of later
 * kinds are skipped too. Any other error ends the run through explain, which names the step.
 */
import chunk from 'lodash/chunk.js';
import { type Document, MongoBulkWriteError, MongoServerError, ObjectId } from 'mongodb';
import { shortenList } from '../../../common/shortenList.ts';
import type { ApplyResult } from '../../../formats/databases/service.ts';
import { describeDuplicates, getMessage } from '../serviceFailures.ts';
import { getOwnDatabase } from './clientSettings.ts';
import { explainLoss } from './connect.ts';
import type { MongoDbServer } from './listCollections.ts';
import { readScript, type Step, type StepKind } from './readScript.ts';
import { updateIndex } from './updateIndex.ts';

/** In the order in which they run, since each may need what those before it create. */
const kinds: Readonly<Record<StepKind, { readonly doing: string; readonly done: string }>> = {
  collection: { doing: 'Creating collection', done: 'Collections successfully created' },
  view: { doing: 'Creating view', done: 'Views successfully created' },
  command: { doing: 'Updating', done: 'Collections successfully updated' },
  index: { doing: 'Creating an index of', done: 'Indexes successfully created' },
  sharding: { doing: 'Sharding', done: 'Sharding successfully applied' },
  insert: { doing: 'Inserting documents into', done: 'Sample data successfully inserted' },
};

const codes = { namespaceExists: 48, duplicateKey: 11_000 };

/**
 * Applies a script. It is read completely before anything is sent. If a step fails, the run ends, and earlier steps
 * stay done. Existing collections aren't changed, with everything that the script has for them: it may run again for
 * new ones.
 */
export const applyScript = async (server: MongoDbServer, script: string): Promise<ApplyResult> => {
  const { connection, report, log } = server;
  const read = readScript(script, getOwnDatabase(connection));
  // The inserts are merged here, before the steps are counted, so the progress counts portions of
  // documents and not statements.
  const steps = [...read.steps.filter(({ kind }) => kind !== 'insert'), ...joinInserts(read.steps)];
  if (steps.length === 0) throw new Error('The script has no statement that can be applied.');

  log('info', 'MongoDB apply to instance', 'Start applying script to mongodb instance');
  const existing = new Set<string>();
  let count = 0;
  let duplicates = 0;
  // String keys keep the order in which they were written, so the order of entries in kinds
  // decides what runs first.
  for (const [kind, { doing, done }] of Object.entries(kinds)) {
    const own = steps.filter((step) => step.kind === kind);
    for (const step of own) {
      const place = getPlace(step);
      const message = `${doing} "${getName(step)}"`;
      // Skipped steps are counted as well, so the fraction keeps its pace: the third of 4 steps
      // has 2 / 4 = 0.5, whether or not the second was sent.
      const fraction = count++ / steps.length;
      if (existing.has(place)) continue;

      report({ message, fraction });
      duplicates += await run(server, step).catch((error: unknown) => {
        if (!(error instanceof MongoServerError) || error.code !== codes.namespaceExists)
          return explain(explainLoss(server, error), message);
        // An update is meant for a collection that exists, so it doesn't block the steps that
        // follow for the same place.
        if (!step.isUpdate) existing.add(place);
        return 0;
      });
    }
    // Nothing is reported as done for a kind without steps, or if all its steps belong to
    // collections that existed before.
    if (own.some((step) => !existing.has(getPlace(step)))) report({ message: done, fraction: count / steps.length });
  }

  const lines = read.skippedLines.join(', ');
  const warnings = [
    lines && `Not applied: line ${lines}. Only the shell can make users and roles, since it asks for their passwords.`,
    duplicates > 0 && describeDuplicates(duplicates),
  ];
  const names = shortenList([...existing]).join(', ');
  return {
    warnings: warnings.flatMap((warning) => warning || []),
    ...(names && {
      remarks: [`These exist already, and stay as they are: ${names}. To change them, apply the update script.`],
    }),
  };
};

/**
 * The first entry of a command has its target as value: { create: 'orders', validator } gives
 * "orders". The target therefore has to stay in front when a command is built.
 */
const getName = ({ command }: Step): string => String(Object.values(command)[0]);

/** The name in a sharding command is complete already. */
const getPlace = (step: Step): string =>
  step.kind === 'sharding' ? getName(step) : `${step.database}.${getName(step)}`;

/**
 * Merges the inserts of each collection and cuts them into portions of 1000: 2500 documents from
 * several statements become steps with 1000, 1000 and 500. Ids are renewed before the cut, because
 * they are compared with the first document of the whole group.
 */
const joinInserts = (steps: readonly Step[]): readonly Step[] => {
  const inserts = steps.filter(({ kind }) => kind === 'insert');

  return [...Map.groupBy(inserts, ({ database, command }) => `${database}.${command['insert']}`).values()].flatMap(
    (same) => {
      const [{ database, command }] = same as [Step];
      const portions = chunk(withOwnIds(same.flatMap((step) => step.command['documents'])), 1000);
      return portions.map((documents): Step => ({ kind: 'insert', database, command: { ...command, documents } }));
    },
  );
};

/** All samples of a collection have the same sample id, so they get new ones. */
const withOwnIds = (documents: readonly Document[]): readonly Document[] =>
  documents.map((document, index) => {
    const id: unknown = document['_id'];
    // Only an ObjectId equal to the first one is replaced. A repeated number such as 1 stays, and
    // the server refuses the second document.
    const isRepeated = index > 0 && id instanceof ObjectId && id.equals(documents[0]?.['_id']);
    return isRepeated ? { ...document, _id: new ObjectId() } : document;
  });

/** Returns how many documents were refused because the collection has their keys already. */
const run = async ({ client }: MongoDbServer, { kind, database, command, isUpdate }: Step): Promise<number> => {
  if (kind === 'insert') {
    // Without a fixed order the server goes on after a refused document, so one duplicate doesn't
    // keep the rest out.
    const inserting = client
      .db(database)
      .collection(command['insert'])
      .insertMany(command['documents'], { ordered: false });
    return inserting.then(() => 0, countDuplicates);
  }

  if (kind === 'index' && isUpdate) return updateIndex(client.db(database), command).then(() => 0);

  // The server answers "ok" even if it has refused a write.
  const [refused] = (await client.db(database).command(command))['writeErrors'] ?? [];
  if (refused) throw new MongoServerError(refused);
  return 0;
};

/**
 * Gives a count only if each refusal is a duplicate key, otherwise it throws. An error without
 * refusals, such as a lost connection, is passed on as it is.
 */
const countDuplicates = (error: unknown): number => {
  const refusals = error instanceof MongoBulkWriteError ? [error.writeErrors].flat() : [];
  const other = refusals.find(({ code }) => code !== codes.duplicateKey);
  if (other) throw new MongoServerError({ message: other.errmsg ?? '' });
  if (refusals.length === 0) throw error;
  return refusals.length;
};

/**
 * It returns never, so the handler in applyScript can return its result where a number is
 * expected.
 */
const explain = (error: unknown, doing: string): never => {
  throw new Error(`${doing} failed: ${getMessage(error)}`, { cause: error });
};
