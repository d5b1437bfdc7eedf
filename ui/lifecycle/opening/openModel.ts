import type {} from '../../../common/channels/files.ts';
import { getText } from '../../../config/texts/getText.ts';
import { chooseFileToOpen } from '../../frame/dialogs/files/chooseFiles.ts';
import type { Thunk } from '../../store/store.ts';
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
}

/** Opens a model in the place of the one that is open. Until all of it is read and sound, that one stays. */
export const openProject = ({ path, startFolder }: ModelToOpen = {}): Thunk<Promise<boolean>> =>
  function openProjectAction(dispatch) {
    return dispatch(
      replaceModel({
        discard: getText(undefined, 'MODAL_WINDOW___OPEN_WITHOUT_SAVING'),
        prepare: async () => {
          const chosen = path ?? (await dispatch(chooseModelFile(startFolder)));
          return chosen === undefined ? undefined : dispatch(prepareToShow(chosen));
        },
      }),
    );
  };

const chooseModelFile = (startFolder: string | undefined): Thunk<Promise<string | undefined>> =>
  chooseFileToOpen({
    title: getText(undefined, 'WELCOME_PAGE___OPEN_MODEL'),
    category: 'models',
    startFolder,
    filters: [{ name: 'JSON', extensions: ['json'] }],
  });

const prepareToShow = (path: string): Thunk<Promise<Thunk | undefined>> =>
  async function prepareToShowAction(dispatch, _getState, { host }) {
    const description = await host.main.request('files:describe', { path }).catch(() => undefined);
    const document = await dispatch(readModel(path));
    const uiSettings = document && (await dispatch(readUiSettings(document.model.id)));

    return (
      document &&
      function openModelAction(show) {
        show(showDocument({ document, file: { path, changedAt: description?.changedAt }, uiSettings }));
        show(addFilePathToRecentFiles(path));
        void show(reportSchemaViolation());
      }
    );
  };
