import { getFileName } from '../../common/fileName.ts';
import { isEqual } from '../../common/records.ts';
import { checkFeature } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText, getText } from '../../config/texts/getText.ts';
import { createStrategyChooser } from '../../formats/importing/conflicts.ts';
import { getFileParts } from '../../formats/importing/fileParts.ts';
import { importParts } from '../../formats/importing/importParts.ts';
import { readModelFile } from '../../formats/modelFile/readModelFile.ts';
import { createReadFailure } from '../../formats/reading/readFailure.ts';
import { getAssociatedId, getNewGuid, type Id } from '../../model/ids.ts';
import { emptyLayout } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { replaceIdsByMap } from '../../model/replaceIds.ts';
import { createApiModel } from '../../modelling/api/apiModel.ts';
import { findSchemas, listWithSchema } from '../../modelling/api/findSchemas.ts';
import { growApiModel } from '../../modelling/api/growApiModel.ts';
import { validateTemplate } from '../../modelling/api/template.ts';
import { toLink } from '../../modelling/external/links.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { arrangeNewObjects } from '../editing/diagramViews/arrangeNewObjects.ts';
import { readByPlugin } from '../external/readByPlugin.ts';
import { getParentFolder } from '../frame/dialogs/files/paths.ts';
import { readLinkedText } from '../lifecycle/linked/linkedFiles.ts';
import { addModelExtension } from '../lifecycle/saving/modelExtension.ts';
import { saveProjectFromModel, wouldModelReplace } from '../lifecycle/saving/saveGivenModel.ts';
import { readIfExists } from '../lifecycle/withoutQuestions.ts';
import { saveScripts } from '../scripts/saveScripts.ts';
import { createWindowStore, type Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { followSource } from './followSource.ts';

export interface ApiChoices {
  readonly apiTarget: TargetConfigs;
  /** All entities, views and relationships that are active when left out. */
  readonly ids?: ReadonlySet<Id> | undefined;
  /** The path of a model of the API target, or of a document that its plugin reads. */
  readonly template?: string | undefined;
  /** The version of the API, where there is no template. */
  readonly version?: string | undefined;
  /** How the schemas refer to the open model, so that they can be updated from it. Without this they are copies. */
  readonly referencePath?: 'relative' | 'absolute' | undefined;
}

/**
 * The model that an API model starts as. If the template can't be one, this fails with a read failure that says why.
 */
export const openTemplate = ({ apiTarget: target, template, version }: ApiChoices): Thunk<Promise<Model>> =>
  async function openTemplateAction(dispatch, getState) {
    const { mainModel, options } = getState();
    const isTraced = mainModel.isLineageEnabled || options.general.isLineageEnabled;
    const lineage = isTraced && { isLineageEnabled: true };
    if (!template) return { ...getEmptyModel(target), ...(version && { dbVersion: version }), ...lineage };

    const model = await dispatch(readTemplate(target, template)).catch(({ message }: Error) => {
      throw createReadFailure(`${message}\n${template}`);
    });
    const fault =
      model.appTarget === target.target.link
        ? validateTemplate({ target, model })
        : 'MODAL_WINDOW___EXTERNAL_DEFINITIONS_TARGET_ERROR';
    if (fault) throw createReadFailure(getTargetText(target, fault));
    return { ...model, ...lineage };
  };

const readTemplate = (target: TargetConfigs, filePath: string): Thunk<Promise<Model>> =>
  async function readTemplateAction(dispatch, getState) {
    const text = await dispatch(readLinkedText(filePath));
    const reading = readModelFile(text, getState().targets);
    if (reading.kind === 'document') return reading.document.model;
    // A command hasn't read the plugins of other targets, and none of them would help.
    if (reading.kind === 'missingPlugin')
      throw createReadFailure(getTargetText(target, 'MODAL_WINDOW___EXTERNAL_DEFINITIONS_TARGET_ERROR'));
    if (!target.isReverseEngineeringEnabled) throw createReadFailure(reading.message);

    // What is read gets ids that are made of the model's, and an API model knows its template's parts by these.
    const model = { ...getEmptyModel(target), id: getAssociatedId('template', target.target.link) };
    const read = await dispatch(readByPlugin({ target, model, filePath, text }));
    if ('error' in read) throw createReadFailure(read.error.message);
    const files = [getFileParts(target, model, read)];
    const choose = createStrategyChooser(async () => ({ strategy: 'merge', applyToAll: true }));
    return (await importParts({ target, model, files, choose })).model;
  };

/** Whether the relationships of a model become ones between its schemas. */
export const joinsSchemas = (apiTarget: TargetConfigs): boolean =>
  checkFeature(apiTarget, 'relationships.definitionRelationships');

interface Choosable {
  readonly id: Id;
  readonly isActivated?: unknown;
}

export interface SavedApi {
  readonly model: Model;
  /** What has gone from the open model since the API was made of it, and what people have lost by that, in words. */
  readonly notes: readonly string[];
  /** What was chosen, but stays out, since people have deleted it from the API model. */
  readonly leftOutNames: readonly string[];
}

/**
 * Makes an API model of the open one, which stays as it is, and saves it. If the file has an API model already, that
 * gets what it lacks and follows the open one. What people have written there stays.
 */
export const saveApiModel = (
  { apiTarget: target, ids, referencePath, template: templatePath }: ApiChoices,
  { template, path: chosenPath }: { readonly template: Model; readonly path: string },
): Thunk<Promise<SavedApi>> =>
  async function saveApiModelAction(dispatch, getState) {
    const { mainModel: jsonData, openFile, options } = getState();
    const { path: filePath = '' } = openFile;
    await dispatch(refuseToReplace(chosenPath, [filePath, templatePath]));
    const path = addModelExtension(chosenPath, options);
    const existing = await dispatch(readIfExists({ path, target }));

    const isChosen = ({ id, isActivated }: Choosable): boolean => isActivated !== false && (ids?.has(id) ?? true);
    const folders = { currentModelPath: path, defaultModelPath: '' };
    const source = {
      file: { filePath, typeOfJson: 'quorvelanSchema', jsonData, target: getTarget(getState()) },
      folders,
      entities: listWithSchema(jsonData).filter(isChosen),
      relationships: joinsSchemas(target) ? jsonData.relationships?.filter(isChosen) : [],
      link: referencePath && toLink(filePath, referencePath, folders),
    } as const;
    const grown = existing
      ? growApiModel(
          { target, model: existing.document.model },
          {
            ...source,
            template: templatePath ? template : undefined,
            // Who chooses only some wants these, whatever has become of them.
            isDeletedBack: source.entities.length < listWithSchema(jsonData).length,
          },
        )
      : createApiModel(
          // An id of its own, since it is another model than its template.
          { target, model: replaceIdsByMap({ [template.id]: getNewGuid() }, template) },
          source,
        );
    const { model, notes } = await followSource({ target, model: grown, before: existing?.document.model, source });
    const { layout = emptyLayout } = existing?.document ?? {};
    const document = await dispatch(arrangeNewObjects({ model, layout }));
    if (!isEqual(document, existing?.document)) {
      const { modelName: name } = existing?.document.model ?? {};
      await dispatch(
        saveProjectFromModel({ document, path: chosenPath, chosen: 'file', name, replaces: existing?.changedAt ?? 0 }),
      );
    }
    const schemas = findSchemas(model, source);
    const leftOutNames = source.entities.flatMap((each) => (schemas.has(each.id) ? [] : getName(each)));
    return { model: document.model, notes, leftOutNames };
  };

/** An API model can't replace a file that it is made of: a template that was filled can't be filled again. */
export const refuseToReplace = (path: string, sources: readonly (string | undefined)[]): Thunk<Promise<void>> =>
  async function refuseToReplaceAction(dispatch) {
    if (await dispatch(wouldModelReplace(path, sources)))
      throw createReadFailure(getText('API_MODEL___WOULD_REPLACE_SOURCE'));
  };

/** Refuses a path for the document that is the open model's, the template's or the API model's. */
export const checkDocumentPath = (
  path: string,
  { template, modelPath }: Pick<ApiChoices, 'template'> & { readonly modelPath: string },
): Thunk<Promise<void>> =>
  async function checkDocumentPathAction(_dispatch, getState, { host }) {
    const { openFile, options } = getState();
    const others = [openFile.path, template, addModelExtension(modelPath, options)];
    if (await host.main.request('files:isAmong', { path, others }))
      throw createReadFailure(getText('API_MODEL___DOCUMENT_WOULD_REPLACE_MODEL'));
  };

/** Lets the plugin write the document of an API model. Scripts are made of a window's model, so it gets a store. */
export const saveApiDocument = (model: Model, path: string): Thunk<Promise<void>> =>
  async function saveApiDocumentAction(_dispatch, getState, services) {
    const { targets, options } = getState();
    const folder = getParentFolder(path, services.host.start.pathSeparator) ?? '';
    await createWindowStore({ services, preloadedState: { targets, options, mainModel: model } }).dispatch(
      saveScripts({
        choice: { kindKey: 'TargetScript' },
        layout: { level: 'model' },
        folder,
        fileName: getFileName(path),
      }),
    );
  };
