/*
 * Puts together the MongoDB script, or only the validators, for a collection, a view, a database
 * or a whole model. Each entry point brings its choice into the same form, a list of containers
 * with their entities and views, and hands it to `writeScript`. That walks through the list in
 * order and gathers statements and samples apart, because the samples become a second script. What
 * can't be written is replaced by a comment that says why, and some of these messages also go to
 * `warn`.
 */
import { getTargetText, getText } from '../../config/texts/getText.ts';
import type { Container } from '../../model/container.ts';
import type { Model } from '../../model/model.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { shortenList } from '../../common/shortenList.ts';
import type { Entity } from '../../model/entity.ts';
import { indexById } from '../../model/indexById.ts';
import { getLostNames } from '../../model/systemData.ts';
import type { View } from '../../model/view.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { includesSamples, samplesTitle, withoutDeactivatedFields } from '../writing/activeSamples.ts';
import { commentLines } from '../writing/comments.ts';
import { isItemActivated } from '../writing/deactivated.ts';
import { joinStatements, statement } from '../writing/javaScript.ts';
import { createDocuments } from '../writing/sampleWriters.ts';
import type { ChosenContainer, Script, ScriptJob, ScriptWriter } from '../writing/writer.ts';
import { writeCollation } from './collation.ts';
import { createUnjoinedTest } from './pipeline/lookups.ts';
import { writeScriptStages } from './pipeline/writePipeline.ts';
import { printCollection, toShellDocument, toShellValue } from './shellValues.ts';
import { ifMissing, updateIndexFunction } from './updating.ts';
import { getCollectionScript, getValidatorText } from './writeCollection.ts';
import { getOnServer } from './validatorOnServer.ts';
import { writeModelUsers } from './writeUsers.ts';

/** Scripts for the shell, or only the validators of collections. */
export const mongoDbWriter: ScriptWriter = {
  entity: (job, entity) => writeScript(job, [{ ...findContainer(job, entity), entities: [entity], views: [] }]),
  view: (job, view) => writeScript(job, [{ ...findContainer(job, view), entities: [], views: [view] }]),
  container: (job, chosen) => writeScript(job, [chosen]),
  // The users come last, when the collections and views are written. Only activated databases are
  // passed on for them.
  model: (job, containers) => {
    const databases = containers.flatMap(({ container }) =>
      container && isItemActivated(container) ? getNameInDatabase(container) : [],
    );
    return writeScript(job, containers, writeModelUsers(job.model, databases));
  },
  validate: async (job, script) => {
    // Loaded only when a script is validated, so that writing one does not need it.
    const { validateMongoDbScript, validateValidators } = await import('./validateScript.ts');
    return isValidatorsOnly(job) ? validateValidators(script) : validateMongoDbScript(script);
  },
};

const isValidatorsOnly = ({ format }: ScriptJob): boolean => format?.keyword === '$jsonschema';

const findContainer = ({ model }: ScriptJob, { bucketId = '' }: Entity | View) => {
  // An item without a database gives undefined, which adds nothing when it is spread into the
  // chosen container.
  const container = indexById(model.buckets).get(bucketId);
  return container && { container };
};

const writeScript = async (
  job: ScriptJob,
  containers: readonly ChosenContainer[],
  closing: readonly string[] = [],
): Promise<Script> => {
  const isShell = !isValidatorsOnly(job);
  // One validator alone can be pasted as it is. Among several, nothing else tells whose each is.
  const isOneOnly = containers.reduce((count, { entities }) => count + entities.length, 0) < 2;
  const statements: string[] = [];
  const samples: string[] = [];
  for (const { container, entities, views } of containers) {
    const use = container ? getUseDb(container) : '';
    if (isShell) statements.push(use);
    // The samples are a script of their own, so they have to choose the database again.
    if (includesSamples(job) && entities.length > 0) samples.push(use);

    for (const entity of entities) {
      await job.progress(getNameInDatabase(entity));
      // Leaves out the database if there is none: the title is `sales.orders` or just `orders`.
      const names = [container && getNameInDatabase(container), getNameInDatabase(entity)].filter(Boolean);
      const title = isShell || isOneOnly ? '' : `${commentLines(names.join('.'))}\n`;
      statements.push(title + (isShell ? getCollectionScript(job, entity) : getValidatorText(job, entity)));
      if (includesSamples(job)) samples.push(await getSamplesScript(job, entity));
    }
    for (const view of views) {
      await job.progress(getNameInDatabase(view));
      statements.push(
        isShell ? getViewScript(job, view) : commentLines(`The view "${getNameInDatabase(view)}" has no validator.`),
      );
    }
  }

  // Concerns updates only. Where no name on the server is known for a collection, the script can't
  // tell a renamed one from a new one.
  const mayBeRenamed =
    job.options.isUpdate &&
    containers.some(({ entities }) => entities.some((entity) => getOnServer(entity)?.name === undefined));
  // Looks for calls at the start of a line. One that is commented out begins with slashes and does
  // not need the function, which is put before all statements that call it.
  const updatesIndexes = statements.some((written) => /^updateIndex\(/m.test(written));
  const script = joinStatements(
    isShell
      ? [
          mayBeRenamed && commentLines(getText('SCRIPTS___UNKNOWN_OLD_NAMES')),
          updatesIndexes && updateIndexFunction,
          ...statements,
          ...closing,
        ]
      : statements,
  );
  return samples.length > 0 ? [{ script }, { title: samplesTitle, script: joinStatements(samples) }] : script;
};

/**
 * Written as a call, since a file that begins with the short form, `use shop;`, runs nothing in the shell, without any
 * message.
 */
const getUseDb = (container: Container): string =>
  joinStatements([statement('use', getNameInDatabase(container))], isItemActivated(container));

const getSamplesScript = async (job: ScriptJob, entity: Entity): Promise<string> => {
  const inserts = [];
  // Deactivated fields are taken out before the documents are made, so no sample has a value for
  // them.
  for await (const document of createDocuments(...withoutDeactivatedFields(job, entity))) {
    inserts.push(
      statement(`${printCollection(getNameInDatabase(entity))}.insert`, toShellDocument(document, entity, job.model)),
    );
  }
  return joinStatements(inserts, isItemActivated(entity));
};

const getViewScript = ({ target, model, options, warn }: ScriptJob, view: View): string => {
  const source = indexById(model.collections).get(view.viewOn ?? '');
  const name = getNameInDatabase(view);
  if (!source) {
    // A view without a pipeline loses nothing when it is left out, so only the comment tells of
    // it.
    if (view.pipeline?.trim()) warn?.(getText('SCRIPTS___VIEW_WITHOUT_SOURCE', { name }));
    return commentLines(getTargetText(target, 'MONGODB_SCRIPT_WARNING_MESSAGE'));
  }

  const viewOn = getNameInDatabase(source);
  const stages = writeScriptStages({ target, model, view });
  // Without its stages, the view would show what they are there to hide.
  if (!stages) return commentLines(`The pipeline of the view "${name}" is no JSON list of stages.`);

  const pipeline = toShellValue(stages);
  const collation = view.hasCollation ? writeCollation(view) : undefined;
  // The options are passed only if there is a collation; otherwise the call ends with the
  // pipeline.
  const creation = statement('db.createView', name, viewOn, pipeline, ...(collation ? [{ collation }] : []));
  // An update creates the view if it is missing, and then sets source and pipeline in any case,
  // which brings an older view up to date. The collation is part of the creation alone.
  const written = options.isUpdate
    ? [ifMissing(name, creation), statement('db.runCommand', { collMod: name, viewOn, pipeline })]
    : [creation];
  // A view can't run on a source that the script itself leaves deactivated, so it is deactivated
  // with it.
  const isActivated = isItemActivated(view) && isItemActivated(source);
  const script = joinStatements(written, isActivated);
  const notes = isActivated ? listNotes(model, view, stages.length) : [];
  // Each note is given twice: to the caller now, and as a comment above the script, where it stays
  // when the script is copied.
  for (const note of notes) warn?.(note);
  return [...notes.map((note) => commentLines(note)), script].join('\n');
};

const listNotes = (model: Model, view: View, countOfStages: number): readonly string[] => {
  const name = getNameInDatabase(view);
  const { hasLostQuery, hasUnclearNames } = view.quorvelanMeta ?? {};
  const lost = getLostNames(view).join(', ');
  // Any stage before the closing $project is one that a person has written since.
  const isWithoutQuery = hasLostQuery && countOfStages < 2;
  // The test is made once for the view and then asked for each of its fields.
  const isUnjoined = createUnjoinedTest({ model, view });
  const unjoined = [...indexFields(view).values()].flatMap(({ field }) =>
    isUnjoined(field) ? `"${getNameInDatabase(field)}"` : [],
  );

  // The first three notes exclude each other, the gravest first: a lost query makes its names
  // pointless, and names known to be lost say more than names that may be old. Fields without
  // their join are told of in any case.
  return [
    ...(isWithoutQuery
      ? [`${getText('SCRIPTS___NAMED_VIEW_WITHOUT_QUERY', { name })} ${getText('SCRIPTS___LOST_QUERY')}`]
      : []),
    ...(lost && !isWithoutQuery ? [getText('SCRIPTS___UNKNOWN_NAMES', { name, names: lost })] : []),
    ...(hasUnclearNames && !lost && !isWithoutQuery ? [getText('SCRIPTS___OLD_NAMES', { name })] : []),
    ...(unjoined.length > 0
      ? [getText('SCRIPTS___UNJOINED_FIELDS', { name, fields: shortenList(unjoined).join(', ') })]
      : []),
  ];
};
