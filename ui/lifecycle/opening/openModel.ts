import type {} from '../../../common/channels/files.ts';
import { getText } from '../../../config/texts/getText.ts';
import type { Model } from '../../../model/model.ts';
import { chooseFileToOpen } from '../../frame/dialogs/files/chooseFiles.ts';
import type { Thunk } from '../../store/store.ts';
import type { FollowedFiles } from '../hooks.ts';
import { askToUpdateDefinitions } from '../linked/askToUpdate.ts';
import { addFilePathToRecentFiles } from '../recent/recentFiles.ts';
import { replaceModel } from '../replaceModel.ts';
import { readUiSettings } from '../uiSettings/uiSettingsFile.ts';
import { readModel } from './readModel.ts';
import { reportSchemaViolation } from './reportSchemaViolation.ts';
import { showDocument } from './showDocument.ts';

export interface ModelToOpen {
  /** Asked for when left out. */
  readonly path?: string;
  /** Where the person begins to look for it. */
  readonly startFolder?: string;
  /** Whether definitions of other files are read again. Asked for when left out. */
  readonly updateReferences?: boolean | undefined;
  /** It is there to be looked at only. */
  readonly isReadOnly?: boolean | undefined;
}

/** Opens a model in the place of the one that is open. Until all of it is read and sound, that one stays. */
export const openProject = (wanted: ModelToOpen = {}): Thunk<Promise<boolean>> =>
  async function openProjectAction(dispatch) {
    const { path, startFolder, isReadOnly } = wanted;
    const updateReferences = isReadOnly ? false : wanted.updateReferences;
    let updates: readonly FollowedFiles[] | undefined;
    const isOpen = await dispatch(
      replaceModel({
        discard: getText(undefined, 'MODAL_WINDOW___OPEN_WITHOUT_SAVING'),
        prepare: async () => {
          const chosen = path ?? (await dispatch(chooseModelFile(startFolder)));
          if (chosen === undefined) return undefined;
          const prepared = await dispatch(prepareToShow(chosen, isReadOnly));
          updates =
            prepared &&
            (await dispatch(askToUpdateDefinitions({ model: prepared.model, path: chosen, updateReferences })));
          return updates && prepared?.show;
        },
      }),
    );
    for (const { update } of (isOpen && updates) || []) await dispatch(update);
    return isOpen;
  };

const chooseModelFile = (startFolder: string | undefined): Thunk<Promise<string | undefined>> =>
  chooseFileToOpen({
    title: getText(undefined, 'WELCOME_PAGE___OPEN_MODEL'),
    category: 'models',
    startFolder,
    filters: [{ name: 'JSON', extensions: ['json'] }],
  });

/** Reads a model. What comes back puts it in the place of the open one. */
export const prepareToShow = (
  path: string,
  isReadOnly = false,
): Thunk<Promise<{ readonly model: Model; readonly show: Thunk } | undefined>> =>
  async function prepareToShowAction(dispatch) {
    const { document, changedAt } = (await dispatch(readModel(path))) ?? {};
    const uiSettings = document && (await dispatch(readUiSettings(document.model.id)));

    return (
      document && {
        model: document.model,
        show: function openModelAction(show) {
          show(showDocument({ document, file: { path, changedAt }, uiSettings, isReadOnly }));
          if (!isReadOnly) show(addFilePathToRecentFiles(path));
          void show(reportSchemaViolation());
        },
      }
    );
  };
