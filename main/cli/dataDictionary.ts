/*
 * Publishes a model to a data dictionary, or reads one from it, in an invisible window. Both
 * directions resolve a dictionary connection first, then open a session, do their work in it and
 * close it in a `finally`, and they turn failures into sentences about that connection. Publishing
 * takes the target from the opened model, while reading takes it from the options and saves the
 * file only once the import has succeeded.
 */
import { toPlainError } from '../../common/messages/plainError.ts';
import type { ConnectionInfo } from '../../config/connections/connection.ts';
import { isDictionaryConnection } from '../../config/connections/dataDictionary.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText, getText } from '../../config/texts/getText.ts';
import { listApiDefinitions } from '../../formats/dataDictionary/writeModel.ts';
import { selectByNames } from '../../formats/scripts/commandChoices.ts';
import type { Model } from '../../model/model.ts';
import { describeSessionFailure } from '../../ui/connections/describeFailure.ts';
import { closeSession, openSession } from '../../ui/connections/session.ts';
import { lacksTypes } from '../../ui/dictionary/askHowToGoOn.ts';
import { getPublishSession, publishModel } from '../../ui/dictionary/publishModel.ts';
import { createDictionarySource, usesDictionary } from '../../ui/dictionary/readDictionary.ts';
import { isApiTarget } from '../../ui/polyglot/apiTargets.ts';
import type { ImportReport } from '../../ui/importing/runImport.ts';
import type { Thunk } from '../../ui/store/store.ts';
import { getTarget } from '../../ui/store/targets.ts';
import { validateTarget, validateTargetVersion } from './checks.ts';
import type { CommandWindow } from './commandWindow.ts';
import type { ForwengDictionaryOptions } from './commands/forwengdatadictionary.ts';
import type { RevengDictionaryOptions } from './commands/revengdatadictionary.ts';
import { type connectionOptions, getConnectionOfCommand } from './connectionOfCommand.ts';
import type { CommandRun, OptionValues } from './defineCommand.ts';
import { errors } from './errors.ts';
import { changeVersion, getCommonRequest, importOrFail, printImport } from './importIntoModel.ts';
import { parseSelectedObjects } from './notations.ts';

/** The body of `forwengdatadictionary`. The model's file stays as it is. */
export const publishByCommand = async ({
  options,
  output,
  openWindow,
}: CommandRun<ForwengDictionaryOptions>): Promise<void> => {
  const window = await openWindow();
  // The model has to be open before the next line, because the target is read from the window's
  // state and decides which connections fit.
  await window.openModel(options.model);
  const target = getTarget(window.getState());
  const connection = await getDictionary(window, target, options);

  const selected = parseSelectedObjects(options.selectedObjects);
  // Without a selection `named` stays empty, and `chosen` is passed on as undefined below, which
  // is different from an empty list of ids.
  const named = selected && selectByNames(listOffered(target, window.getState().mainModel), selected);
  // If something that was named is missing, the command fails: otherwise the incomplete domain would look like a
  // success.
  if (named && named.missing.length > 0)
    throw new Error(getText('FE_CLI___WARNING_NOT_FOUND', { names: named.missing }));

  // Opening the session is inside the `try`, so a refused login is described in the same way as a
  // failure during publishing.
  try {
    await window.perform(openSession(getPublishSession(window.getState(), connection)));
    // Unless `--forceConfig` was given, types that the dictionary lacks are not created but end
    // the run with an error, which the `catch` recognises.
    const warnings = await window.perform(
      publishModel({
        domain: options.targetResource,
        chosen: named?.ids,
        mayCreateTypes: options.forceConfig ?? false,
      }),
    );
    for (const warning of warnings ?? []) output.warn(warning);
  } catch (error) {
    // The new error carries the sentence for the person, the old one as its cause, and the old
    // one's title, which would otherwise be lost. Only for missing types is a further sentence
    // added.
    const { message } = describeSessionFailure(target, { error, connection });
    const { title } = toPlainError(error);
    const sentence = lacksTypes(error) ? `${message} ${errors.MISSING_TYPES}` : message;
    throw Object.assign(new Error(sentence, { cause: error }), { title });
  } finally {
    // Runs after success and failure alike. The report below is reached only if nothing was
    // thrown, here included.
    await window.perform(closeSession);
  }
  output.report('The model successfully forwarded to data dictionary.');
};

/** Returns the objects that can be published separately. For the model of an API, those are definitions. */
const listOffered = (target: TargetConfigs, model: Model): Model => {
  // Relationships are left out, so naming one counts as not found.
  if (!isApiTarget(target)) return { ...model, relationships: [] };
  const definitions = listApiDefinitions(model.definitions?.properties);
  // Definitions take the shape of collections because the names are looked up in a model. A
  // definition with id `d1` and name `Pet` becomes a collection with id `d1` and collectionName
  // `Pet`, and the id that is found is still that of the definition.
  const collections = definitions.map(({ id, name = '' }) => ({ id, collectionName: name }));
  return { ...model, buckets: [], collections, views: [], relationships: [] };
};

/** The body of `revengdatadictionary`. After any failure the model's file is as it was. */
export const readByCommand = async ({
  options,
  output,
  openWindow,
}: CommandRun<RevengDictionaryOptions>): Promise<void> => {
  const window = await openWindow(options.target);
  const target = validateTarget(window.getState().targets, options.target);
  const targetVersion = validateTargetVersion(target, options.targetVersion);
  // Resolved before the model is opened or created, so a wrong connection ends the command before
  // the model is touched.
  const connection = await getDictionary(window, target, options);

  await window.openOrCreateModel({ path: options.model, target, targetVersion });
  // Only a version that was typed is applied. Otherwise this step is skipped.
  if (targetVersion) await window.perform(changeVersion(targetVersion));
  const report = await window.perform(readDomain(connection, options));
  // A failed import throws in the line above, so this is not reached and the file keeps its
  // content.
  const isSaved = await window.saveModel();
  output.report('The model successfully reversed.');
  printImport(output, report, isSaved);
};

/**
 * Used by both commands. The target is checked before the connection is looked for, so an
 * unsupported target is reported even if the connection is wrong too.
 */
const getDictionary = async (
  window: CommandWindow,
  target: TargetConfigs,
  options: OptionValues<typeof connectionOptions>,
): Promise<ConnectionInfo> => {
  if (!usesDictionary(target))
    throw new Error(getTargetText(target, 'MODAL_WINDOW___COLLIBRA_WARNING_NOT_SUPPORTED_TARGET'));
  const connection = await getConnectionOfCommand(window, target, options);
  // The name or file may belong to an ordinary database connection, which has no dictionary to
  // talk to.
  if (!isDictionaryConnection(connection)) throw new Error(`${errors.NO_DICTIONARY}${connection.name}`);
  return connection;
};

/**
 * Session and import are in one thunk, so that one `catch` and one `finally` cover both.
 */
const readDomain = (
  connection: ConnectionInfo,
  options: CommandRun<RevengDictionaryOptions>['options'],
): Thunk<Promise<ImportReport>> =>
  async function readDomainAction(dispatch, getState) {
    const { distribution, fieldOrder, dataDictionaryResource } = options;
    try {
      await dispatch(openSession({ connection }));
      // The `await` is needed: with a bare `return`, the session would be closed while the import
      // is still running, and its failure would bypass the `catch`. For the order of fields,
      // `alpha` becomes `alphabetical`, any other given value becomes `field`, and without the
      // option no import options are passed.
      return await dispatch(
        importOrFail({
          ...getCommonRequest(options),
          distribution,
          files: [],
          source: createDictionarySource(connection, dataDictionaryResource),
          options: fieldOrder ? { fieldOrder: fieldOrder === 'alpha' ? 'alphabetical' : 'field' } : undefined,
        }),
      );
    } catch (error) {
      throw new Error(describeSessionFailure(getTarget(getState()), { error, connection }).message, { cause: error });
    } finally {
      await dispatch(closeSession);
    }
  };
