import type {} from '../../../common/channels/files.ts';
import { getFileName } from '../../../common/fileName.ts';
import { getText } from '../../../config/texts/getText.ts';
import type { Document } from '../../../model/document.ts';
import type { Model } from '../../../model/model.ts';
import { chooseFileToOpen } from '../../frame/dialogs/files/chooseFiles.ts';
import type { Thunk } from '../../store/store.ts';
import { getBackupFolder } from '../backups/backupFiles.ts';
import { offerBackupOf } from '../backups/restoreBackup.ts';
import { askToUpdateDefinitions } from '../linked/askToUpdate.ts';
import { withoutOldDecisions } from '../linked/decidedFiles.ts';
import { addModelToRecentFiles } from '../recent/recentFiles.ts';
import { replaceModel } from '../replaceModel.ts';
import { getModelNameOfFile } from '../saving/modelExtension.ts';
import { saveUiSettings, readUiSettings } from '../uiSettings/uiSettingsFile.ts';
import { nameOrigin, readModel, type ModelOrigin } from './readModel.ts';
import { reportSchemaViolation } from './reportSchemaViolation.ts';
import { showDocument } from './showDocument.ts';
import { showLostItems } from './showLostItems.ts';

export interface ModelToOpen {
  /** Asked for when left out. */
  readonly path?: string;
  /** Where the person begins to look for it. */
  readonly startFolder?: string;
  /** In place of the dialog for files: another way to choose a model, and one that is not a file on this computer. */
  readonly choose?: Thunk<Promise<ModelOrigin | undefined>>;
  /** Whether definitions of other files are read again. Asked for when left out. */
  readonly updateReferences?: boolean | undefined;
  /** The model is only there to be looked at. */
  readonly isReadOnly?: boolean | undefined;
}

/** Opens a model in the place of the one that is open. Until all of it is read and sound, that one stays. */
export const openProject = (wanted: ModelToOpen = {}): Thunk<Promise<boolean>> =>
  async function openProjectAction(dispatch) {
    const { path, startFolder, choose = chooseModelFile(startFolder), updateReferences, isReadOnly } = wanted;
    let origin: ModelOrigin | undefined = path;
    let updates: readonly Thunk<unknown>[] | undefined;
    const isOpen = await dispatch(
      replaceModel({
        discard: getText('MODAL_WINDOW___OPEN_WITHOUT_SAVING'),
        getPath: () => (typeof origin === 'string' ? origin : undefined),
        prepare: async () => {
          const chosen = origin ?? (await dispatch(choose));
          origin = chosen;
          if (chosen === undefined) return undefined;
          const isFile = typeof chosen === 'string';
          const backup = isFile && !isReadOnly ? await dispatch(offerBackupOf(chosen)) : undefined;
          if (backup) return backup;
          const prepared = await dispatch(prepareToShow(chosen, isReadOnly));
          if (!prepared) return undefined;
          // Beside a model from elsewhere lie no files of this computer.
          const isFollowing = !isReadOnly && isFile;
          const { show, ...opened } = prepared;
          updates = isFollowing
            ? await dispatch(askToUpdateDefinitions({ ...opened, path: chosen, updateReferences }))
            : [];
          return updates && show;
        },
      }),
    );
    if (isOpen && updates?.length) {
      for (const update of updates) await dispatch(update);
      // A window without changes closes at once.
      await dispatch(saveUiSettings());
    }
    return isOpen;
  };

const chooseModelFile = (startFolder: string | undefined): Thunk<Promise<string | undefined>> =>
  chooseFileToOpen({
    title: getText('WELCOME_PAGE___OPEN_MODEL'),
    category: 'models',
    startFolder,
    filters: [{ name: 'JSON', extensions: ['json'] }],
  });

/** Reads a model. What comes back puts it in the place of the open one. */
export const prepareToShow = (
  origin: ModelOrigin,
  isReadOnly = false,
): Thunk<Promise<{ readonly model: Model; readonly uiSettings: unknown; readonly show: Thunk } | undefined>> =>
  async function prepareToShowAction(dispatch) {
    const { document: found, changedAt, path, lost, unsound } = (await dispatch(readModel(origin))) ?? {};
    const document = found && nameAfterFile(found, nameOrigin(origin));
    // A backup that was given up is removed some day, so nobody must go on saving into it.
    const isBackup = typeof origin === 'string' && origin.startsWith(await dispatch(getBackupFolder()));
    const uiSettings =
      document && withoutOldDecisions(await dispatch(readUiSettings(document.model.id)), nameOrigin(origin), changedAt);

    return (
      document && {
        model: document.model,
        uiSettings,
        show: function openModelAction(show) {
          const fileOfModel =
            typeof origin === 'string' ? { path: path ?? origin, changedAt } : { source: origin.source };
          const file = isBackup ? {} : fileOfModel;
          const isUnsaved = isBackup || (typeof origin !== 'string' && !origin.source);
          show(showDocument({ document, file, uiSettings, isReadOnly, isUnsaved }));
          if (!isReadOnly && !isBackup) show(addModelToRecentFiles(file));
          void show(showLostItems({ lost, unsound, file: getFileName(nameOrigin(origin)) })).then(() =>
            show(reportSchemaViolation()),
          );
        },
      }
    );
  };

/** A file from a script or another tool may leave the name empty. */
const nameAfterFile = (document: Document, file: string): Document =>
  document.model.modelName
    ? document
    : { ...document, model: { ...document.model, modelName: getModelNameOfFile(file) } };
