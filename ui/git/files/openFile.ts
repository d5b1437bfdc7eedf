/*
 * Decides what can be done with a file of the repository: whether it opens as a model, what
 * opening means for it, and which entries its menu has. isModelToOpen is the shared condition for
 * the menu and the opening thunk, so both agree on deleted files. A model in conflict passes it,
 * but leads to the screen that solves conflicts.
 */
import type { RepositoryFile } from '../../../common/git/records.ts';
import { getText } from '../../../config/texts/getText.ts';
import type { ShownMenu } from '../../frame/commands/commands.ts';
import { openProject } from '../../lifecycle/opening/openModel.ts';
import type { Thunk } from '../../store/store.ts';
import { showGitScreen } from '../gitMenu.ts';
import { openHistoryOfFile } from '../history/historyPage.ts';
import { reviewChanges } from '../review.ts';
import { getWholePath } from '../runOnRepository.ts';

export const isModelToOpen = ({ isQuorvelanModel, fileStatus }: RepositoryFile): boolean =>
  Boolean(isQuorvelanModel) && fileStatus !== 'deleted';

/** Between the marks of a conflict, a file is no model: it can be opened once that is solved. */
export const getOpeningText = ({ fileStatus }: RepositoryFile): string =>
  fileStatus === 'conflict'
    ? getText('GIT_CONTEXT_MENU___SOLVE_CONFLICTS')
    : getText('GIT_CONTEXT_MODELS_SCREEN_TABLE_ITEM_FILE_TOOLTIP');

/** Opens the model as it lies in the folder of the repository. */
export const openProjectFromRepositoryContext = (file: RepositoryFile): Thunk<Promise<boolean>> =>
  async function openProjectFromRepositoryContextAction(dispatch) {
    // Checked here as well because the table hands over whichever row is opened, be it a model or
    // not.
    if (!isModelToOpen(file)) return false;
    if (file.fileStatus === 'conflict') {
      // The result is false since no model has been opened, only another screen.
      dispatch(showGitScreen('solveConflicts'));
      return false;
    }
    return dispatch(openProject({ path: dispatch(getWholePath(file.filePath)) }));
  };

export const getFileMenu = (file: RepositoryFile): ShownMenu => {
  // A deleted model gets no entry for opening but keeps review and history. An unchanged file has
  // no status and so nothing to review, and an added one has no history yet.
  const { filePath, fileStatus, isQuorvelanModel } = file;
  return [
    [
      ...(isModelToOpen(file)
        ? [
            {
              id: 'open',
              text: getOpeningText(file),
              isEnabled: true,
              run: openProjectFromRepositoryContext(file),
            },
          ]
        : []),
      {
        id: 'review',
        text: getText('GIT_CONTEXT_ACTIONS_REVIEW_CHANGES__BUTTON'),
        isEnabled: fileStatus !== undefined && fileStatus !== 'conflict',
        run: reviewChanges({ compareType: 'commit' }, filePath),
      },
      {
        id: 'history',
        text: getText(
          isQuorvelanModel
            ? 'GIT_CONTEXT_MODELS_SCREEN_TABLE_ITEM__TOOLTIP_OPEN_MODEL_HISTORY'
            : 'GIT_CONTEXT_MODELS_SCREEN_TABLE_ITEM__TOOLTIP_OPEN_FILE_HISTORY',
        ),
        isEnabled: fileStatus !== 'added',
        run: openHistoryOfFile(file),
      },
    ],
  ];
};
