/*
 * Makes an API model from a source model, and a document from that if asked. The work goes through
 * a window, whose state holds the known targets and the opened model, so the target is settled
 * before the source is opened and the source before entities are chosen. Whatever can be refused
 * here is refused before the first save, and the document is made from the saved model.
 */
import { getText } from '../../config/texts/getText.ts';
import { checkDocumentPath, openTemplate, saveApiDocument, saveApiModel } from '../../ui/api/generateApi.ts';
import { getTargetVersions } from '../../ui/lifecycle/newModel/newModelDialog.ts';
import { loadPackages } from '../../ui/plugins/loadPackages.ts';
import { findTarget, validateTargetVersion } from './checks.ts';
import type { ForwengApiOptions } from './commands/forwengapi.ts';
import type { CommandRun } from './defineCommand.ts';
import { hasEntities, selectObjects } from './forwardEngineering.ts';

/** The body of `forwengapi`. */
export const forwardEngineeringApiSchema = async (run: CommandRun<ForwengApiOptions>): Promise<void> => {
  const { options, output } = run;
  const { apiTemplate: template, apiTargetVersion: version } = options;
  const window = await run.openWindow(options.targetModelFormat);
  // A function and not a value, because loading the packages changes the targets in the state and
  // the list is then needed again.
  const listApiTargets = () => new Map([...window.getState().targets].filter(([, each]) => each.isApiSchemaEnabled));
  const apiTarget = findTarget(listApiTargets(), options.targetModelFormat);
  if (!apiTarget) {
    // All plugins are read, so that the message names every API target.
    await window.perform(loadPackages());
    const names =
      [...listApiTargets().values()].map(({ target }) => target.name).join(', ') ||
      'none, until a plugin for APIs is installed';
    throw new Error(`${getText('API_MODEL___WRONG_FORMAT')} Possible values: ${names}`);
  }
  if (template && version) throw new Error(getText('FE_API_SCHEMA_CLI___TEMPLATE_AND_API_VERSION_ERROR_MESSAGE'));
  const { versions } = getTargetVersions(apiTarget);
  // With no versions to list, the message below would offer an empty choice, so
  // `validateTargetVersion` judges the version instead.
  if (version && versions.length === 0) validateTargetVersion(apiTarget, version);
  else if (version && !versions.includes(version)) {
    throw new Error(
      getText('FE_API_SCHEMA_CLI___INVALID_API_VERSION_ERROR_MESSAGE', {
        targetVersions: versions.join(', '),
      }),
    );
  }

  await window.openModel(options.sourceModel);
  // Checked this early so that a refused document path leaves no model behind.
  if (options.apiDocFile)
    await window.perform(checkDocumentPath(options.apiDocFile, { template, modelPath: options.targetModel }));
  const { mainModel: source } = window.getState();
  if (!hasEntities(source)) throw new Error(getText('FE_CLI___ERROR_EMPTY_MODEL'));
  const named = selectObjects(source, run);
  // Relationships between two of them come along.
  const joining = (source.relationships ?? []).filter(({ parentCollection = '', childCollection = '' }) =>
    [parentCollection, childCollection].every((id) => named?.has(id)),
  );
  // Without a selection `ids` stays undefined. With `order` alone, `buys` is left out because
  // `buyer` isn't selected; with both, the set is `order`, `buyer` and `buys`.
  const ids = named && new Set([...named, ...joining.map(({ id }) => id)]);
  const choices = {
    apiTarget,
    ids,
    template,
    version,
    referencePath: options.keepExternal ? options.referencePath : undefined,
  };
  const beginning = await window.perform(openTemplate(choices));
  const saved = await window.perform(saveApiModel(choices, { template: beginning, path: options.targetModel }));
  // Notes are warnings: the command still goes on and reports success.
  for (const note of saved.notes) output.warn(note);
  if (options.apiDocFile) await window.perform(saveApiDocument(saved.model, options.apiDocFile));
  output.report(getText('API_MODEL___GENERATED'));
};
