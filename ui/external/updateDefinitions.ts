import { getText } from '../../config/texts/getText.ts';
import type { Id } from '../../model/ids.ts';
import {
  updateExternalAndCrossTargetDefinitions,
  type ExternalPlace,
  type UpdatedDefinitions,
} from '../../modelling/external/externalDefinitions.ts';
import type { ExternalFiles } from '../../modelling/external/externalModel.ts';
import { getPathToFile } from '../../modelling/external/links.ts';
import { listLinkedDefinitions } from '../../modelling/external/readModels.ts';
import { editFields } from '../editing/fields/editFields.ts';
import { selectWhatIsLeft } from '../editing/items/removeObjects.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import { showToast } from '../frame/toast/toast.ts';
import { getModelFolders } from '../lifecycle/linked/linkedFiles.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { readExternalDefinitionModels } from './readFiles.ts';

export interface UpdateReport extends Omit<UpdatedDefinitions, 'model'> {
  readonly files: ExternalFiles;
}

/** Asks whether one definition is to follow its file, or all. */
export const showUpdateExternalDefinitionModal = (id: Id): Thunk<Promise<void>> =>
  async function showUpdateExternalDefinitionModalAction(dispatch, getState) {
    const answer = await dispatch(
      showMessageBox({
        title: getText(undefined, 'MODAL_WINDOW___UPDATE_EXTERNAL_DEFINITIONS'),
        message: getText(undefined, 'MODAL_WINDOW___UPDATE_EXTERNAL_DEFINITIONS_MESSAGE'),
        buttons: {
          selected: getText(getTarget(getState()), 'MODAL_WINDOW___UPDATE_EXTERNAL_DEFINITIONS_SELECTED'),
          all: getText(undefined, 'MODAL_WINDOW___UPDATE_EXTERNAL_DEFINITIONS_ALL'),
          cancel: getText(undefined, 'MODAL_WINDOW___CANCEL'),
        },
      }),
    );
    if (answer === 'selected' || answer === 'all') await dispatch(updateAndTell(answer === 'all' ? undefined : id));
  };

/** One definition, or all, as their files have them now; and a word on how that went. */
export const updateAndTell = (id?: Id): Thunk<Promise<void>> =>
  async function updateAndTellAction(dispatch) {
    const report = await dispatch(readAndUpdate(id));
    if (!report) return;

    const count = report.changedIds.length;
    if (count > 0) dispatch(showToast(getText(undefined, 'EXTERNAL_DEFINITIONS___UPDATED', { count })));
    else if (report.missed.length === 0) dispatch(showToast(getText(undefined, 'EXTERNAL_DEFINITIONS___UP_TO_DATE')));
    await dispatch(tellOfGaps({ ...report, isCut: report.isCut && count > 0 }));
  };

export const readAndUpdate = (id?: Id): Thunk<Promise<UpdateReport | undefined>> =>
  async function readAndUpdateAction(dispatch, getState) {
    const folders = dispatch(getModelFolders);
    const chosen = listLinkedDefinitions(getState().mainModel).filter((each) => id === undefined || each.id === id);
    const files = await dispatch(readExternalDefinitionModels(chosen.map((each) => getPathToFile(each, folders))));

    return files && dispatch(updateExternalDefinitions(files, id === undefined ? undefined : new Map([[id, {}]])));
  };

/** One step, however many definitions change. */
export const updateExternalDefinitions = (
  files: ExternalFiles,
  places?: ReadonlyMap<Id, Partial<ExternalPlace>>,
): Thunk<UpdateReport> =>
  function updateExternalDefinitionsAction(dispatch, getState) {
    const reading = { target: getTarget(getState()), model: getState().mainModel, folders: dispatch(getModelFolders) };
    const { model, ...report } = updateExternalAndCrossTargetDefinitions({ ...reading, files }, places);
    const blocks = [model.externalDefinitions, model.vodaravoDefinitions].filter((block) => block !== undefined);
    dispatch(
      editFields(
        blocks.map((block) => [model.id, block.id]),
        () => model,
      ),
    );
    dispatch(selectWhatIsLeft);
    return { ...report, files };
  };

type Gaps = Pick<UpdateReport, 'missed' | 'isCut' | 'files'>;

/** What the model doesn't have as the files have it. */
export const tellOfGaps = (gaps: Gaps): Thunk<Promise<void>> =>
  async function tellOfGapsAction(dispatch) {
    const buttons = { ok: getText(undefined, 'MODAL_WINDOW___OK') };
    if (gaps.missed.length > 0) {
      const title = getText(undefined, 'MODAL_WINDOW___MISSED_EXTERNAL_SCHEMAS_WARNING_TITLE');
      const message = `${describeMissed(gaps)}\n\n${getText(undefined, 'EXTERNAL_DEFINITIONS___NOTHING_LOST')}`;
      await dispatch(showMessageBox({ type: 'warning', title, message, buttons }));
    }
    if (gaps.isCut) {
      const title = getText(undefined, 'MODAL_WINDOW___EXTERNAL_REFERENCE_MODAL_TITLE');
      const message = getText(undefined, 'MODAL_WINDOW___RECURSIVE_EXTERNAL_DEFINITIONS');
      await dispatch(showMessageBox({ type: 'warning', title, message, buttons }));
    }
  };

/** A file that is there, but can't be used, comes with the reason. */
export const describeMissed = ({ missed, files }: Gaps): string =>
  missed
    .map((path) => {
      const reason = files.failures.get(path);
      return reason && reason !== getText(undefined, 'MODAL_WINDOW___THERE_IS_NO_FILE') ? `${path} (${reason})` : path;
    })
    .join(',\n');
