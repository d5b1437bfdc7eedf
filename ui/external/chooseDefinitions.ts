/*
 * Two thunks ask, in dialogs, for another file and then for places in it. The first settles a
 * link, reads the file behind it and hands on a ChosenFile; the second takes that result, shows
 * the file's tree in a picker and turns the picked id paths into places that carry the link, its
 * kind and a path relative to the file. The caller decides through `fits` what can be picked, and
 * judges a field by the types of the open model's target. Both resolve to undefined when no choice
 * comes back, so a caller can stop there.
 */
import { getTargetText, getText } from '../../config/texts/getText.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { ExternalPlace } from '../../modelling/external/externalDefinitions.ts';
import type { ExternalFiles, ExternalModel } from '../../modelling/external/externalModel.ts';
import { getRelativePathInFile } from '../../modelling/external/findModelItem.ts';
import { getChildType, isStructureType } from '../../modelling/fieldTypes/fieldTypes.ts';
import { setParents, type FieldNode } from '../../modelling/picking/fieldNodes.ts';
import { getFields } from '../../modelling/picking/modelFields.ts';
import { convertFieldTypes } from '../../modelling/typeMapping/convertTypes.ts';
import { openDialog } from '../frame/dialogs/dialogs.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import { fieldPicker } from '../frame/fieldPicker/fieldPicker.ts';
import { chooseLinkedFile, type LinkedFile } from '../lifecycle/linked/chooseLink.ts';
import { markFilesAsKnown } from '../lifecycle/linked/decidedFiles.ts';
import { removeWrongPathFromRecentFiles } from '../lifecycle/recent/recentFiles.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { readExternalDefinitionModels } from './readFiles.ts';

export interface ChosenFile extends LinkedFile {
  /**
   * The model that was read from the chosen path. `files` holds the whole reading it came from,
   * with models and failures by path.
   */
  readonly file: ExternalModel;
  readonly files: ExternalFiles;
}

/** Asks for a file until there is one that definitions can be taken from, or the person gives up. */
export const chooseExternalFile = (link?: string): Thunk<Promise<ChosenFile | undefined>> =>
  async function chooseExternalFileAction(dispatch, getState) {
    const title = getText('MODAL_WINDOW___EXTERNAL_DEFINITIONS_HEADER');
    const linked = await dispatch(chooseLinkedFile({ title, link }));
    if (!linked) return undefined;
    const { filePath } = linked;
    // The open model may refer to itself, but that needs a confirmation. Refusing it ends the
    // choice instead of asking for another file.
    if (filePath === getState().openFile.path && !(await dispatch(askAboutOwnModel))) return undefined;

    const files = await dispatch(readExternalDefinitionModels([filePath]));
    const file = files?.models.get(filePath);
    // This comes before the outcome is looked at, so files that could be read are marked even when
    // the chosen one failed.
    await dispatch(markFilesAsKnown([...(files?.models.keys() ?? [])]));
    // No `files` means that the reading gave nothing, and the choice ends with undefined. With a
    // model for the path the choice is complete. What passes this line has a reading but no model,
    // so there is a failure to tell of.
    if (!files || file) return file && files && { ...linked, file, files };

    const reason = files.failures.get(filePath);
    // The failure is recognised by its translated text, so this works as long as the reader puts
    // the same text into `failures`.
    if (reason === getText('MODAL_WINDOW___THERE_IS_NO_FILE')) {
      dispatch(removeWrongPathFromRecentFiles(filePath));
    }
    await dispatch(
      showMessageBox({
        type: 'error',
        title: getText('MODAL_WINDOW___ERROR'),
        message: `${reason}\n${filePath}`,
      }),
    );
    // Asks again with the link just given, so that it can be corrected. The repetition ends with a
    // readable file or a cancelled choice.
    return dispatch(chooseExternalFile(linked.link));
  };

const askAboutOwnModel: Thunk<Promise<boolean>> = async function askAboutOwnModelAction(dispatch, getState) {
  const target = getTarget(getState());
  const modelDefinitions = getTargetText(target, 'CENTRAL_PANE___TAB_MODEL_DEFINITIONS').toLowerCase();
  const answer = await dispatch(
    showMessageBox({
      type: 'warning',
      title: getTargetText(target, 'MODAL_WINDOW___EXTERNAL_REFERENCE_MODAL_TITLE'),
      message: getTargetText(target, 'MODAL_WINDOWS___WARNING_BEFORE_CREATION_SELF_EXTERNAL_REFERENCES', {
        modelDefinitions,
      }),
      buttons: {
        proceed: getTargetText(target, 'MODAL_WINDOW___PROCEED'),
        cancel: getTargetText(target, 'MODAL_WINDOW___CANCEL'),
      },
    }),
  );
  // An answer other than `proceed` counts as a refusal.
  return answer === 'proceed';
};

export interface Wanted {
  readonly isMultiple: boolean;
  /** Whether such a field, with a type of the open model's target, can stand where it is wanted. */
  readonly fits: (field: Field) => boolean;
}

/** Asks for entities, definitions or fields of a file. */
export const pickInFile = (
  { file, link, kind }: ChosenFile,
  { isMultiple, fits }: Wanted,
): Thunk<Promise<readonly ExternalPlace[] | undefined>> =>
  async function pickInFileAction(dispatch, getState) {
    const target = getTarget(getState());
    const { displayName } = getState().options.namingConvention;
    const { jsonData: model } = file;

    // Gives an item the form that `fits` judges. Entities and objects get the open target's type
    // for a document, or for an array if the entity is one; other fields have their own type
    // converted.
    const asField = (item: TreeItem): Field => {
      const { id } = item;
      if ('collectionName' in item || item.type === 'object') {
        return { id, type: getChildType(target, item.type === 'array' ? 'array' : 'document') ?? 'document' };
      }
      // The type alone matters here, so the children are dropped before the conversion. An empty
      // result of the conversion falls back to the unconverted field.
      const bare = { ...(item as Field), properties: [] };
      return file.target === target ? bare : (convertFieldTypes({ from: file.target, to: target }, [bare])[0] ?? bare);
    };
    // Nodes that group others. `canPick` answers undefined for them, and a plain false for a field
    // that doesn't fit.
    const isHeading = ({ item }: FieldNode): boolean =>
      item.type === 'definitions' || indexById(model.buckets).has(item.id) || isStructureType(item);

    const paths = await dispatch(
      openDialog(fieldPicker, {
        title: getTargetText(target, 'MODAL_WINDOW___EXTERNAL_REFERENCE_MODAL_TITLE'),
        model,
        target: file.target,
        roots: file.root ? getSchemaRoots(file) : getFields({ target: file.target, model, displayName }),
        canPick: (node) => (isHeading(node) ? undefined : fits(asField(node.item))),
        chosenIds: [],
        isMultiple,
      }),
    );
    return paths?.map((path: IdPath) => ({
      link,
      kind,
      fieldRelativePath: getRelativePathInFile(file, path),
      ...(file.typeOfJson === 'quorvelanSchema' && { externalItemId: path.at(-1) }),
    }));
  };

/** The whole schema, and what it defines. */
const getSchemaRoots = ({ jsonData: model, target, root }: ExternalModel): readonly FieldNode[] =>
  (model.collections ?? []).flatMap((entity) => {
    // Gives the entity and what is below it their parents, through which a picked node can be
    // traced back to its path.
    const whole = setParents({ model, data: entity, resolvesReferences: true });
    const { definitions } = entity;
    // A copy with a name for the tree, so the model that was read keeps its own definitions
    // unchanged.
    const data = definitions && { ...definitions, name: getTargetText(target, 'OBJECT___BROWSER_DEFINITIONS') };
    // An entity that is the file's root is offered as one node, and otherwise its children stand
    // at the top. Definitions follow if there are some; their parent is the entity, although they
    // are shown beside it.
    return [
      ...(root === entity ? [whole] : whole.getChildren()),
      ...(data?.properties?.length ? [setParents({ model, data, parent: whole, resolvesReferences: true })] : []),
    ];
  });
