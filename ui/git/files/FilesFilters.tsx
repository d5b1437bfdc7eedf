/*
 * Draws the tools above the list of files: filters by name and status, a toggle for models, and
 * buttons for options, clearing and a new model. No filter is kept in the component: the controls
 * show gitContext.filesFilters and dispatch changes to it, and the list is narrowed by the same
 * state. The screen of models leaves out the toggle, as its list holds nothing but models, and
 * offers to create one instead.
 */
import settingsIcon from 'lucide-static/icons/settings-2.svg?raw';
import { getText } from '../../../config/texts/getText.ts';
import type { GitFileStatus } from '../../../common/git/records.ts';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { openOptions } from '../../frame/optionsDialog.ts';
import { createNewProject } from '../../lifecycle/newModel/newModel.ts';
import { ToolButton } from '../../look/ToolButton.tsx';
import { ChoiceFilter } from '../table/ChoiceFilter.tsx';
import { TextFilter } from '../table/TextFilter.tsx';
import { clearGitFilesFilters, isGitFilesFiltersEmpty, setGitFilesFilter, statusTexts } from './filesFilters.ts';
import { statusIcons } from './FileStatus.tsx';

/**
 * Object.entries widens the keys to string, hence the cast. The choices keep the order of
 * statusTexts, and their labels are read once, when the module loads.
 */
const statuses = Object.entries(statusTexts).map(([value, text]) => ({
  value: value as GitFileStatus,
  label: getText(text),
}));

/** What the list of files is narrowed to. */
export const FilesFilters = ({ isModels }: { readonly isModels: boolean }) => {
  const dispatch = useWindowDispatch();
  // The screens of models and of files read the same filters, and nothing here resets them when
  // isModels changes.
  const filters = useWindowState(({ gitContext }) => gitContext.filesFilters);
  const { fileName, gitStatus, showOnlyModels } = filters;
  // Stays null while no status is chosen, which leaves chosenTitle undefined. The state marks "no
  // status" with null but ChoiceFilter with undefined, so the value is converted on its way in and
  // out.
  const status = gitStatus && getText(statusTexts[gitStatus]);
  return (
    <>
      <TextFilter
        label={getText('GIT_CONTEXT_FILES_SCREEN_FILE_NAME_FILTER_PLACEHOLDER')}
        value={fileName}
        onChange={(value) => dispatch(setGitFilesFilter({ fileName: value }))}
      />
      <ChoiceFilter
        title={getText('GIT_CONTEXT_FILES_SCREEN_FILE_STATUS_FILTER_TITLE')}
        chosenTitle={
          status ? getText('GIT_CONTEXT_FILES_SCREEN_FILE_STATUS_SELECTED_FILTER_TITLE', { status }) : undefined
        }
        value={gitStatus ?? undefined}
        isSearchable={false}
        getOptions={() => statuses}
        getIcon={({ value }) => statusIcons[value]}
        onChange={(option) => dispatch(setGitFilesFilter({ gitStatus: option?.value ?? null }))}
      />
      {!isModels && (
        <button
          type="button"
          className="toolbar-item with-text git-toggle"
          aria-pressed={showOnlyModels}
          onClick={() => dispatch(setGitFilesFilter({ showOnlyModels: !showOnlyModels }))}
        >
          {getText('GIT_CONTEXT_FILES_SCREEN_SHOW_ONLY_MODELS_FILTER_TITLE')}
        </button>
      )}
      <ToolButton
        icon={{ drawing: settingsIcon }}
        className="toolbar-item"
        text={getText('GIT_CONTEXT_TOP_BAR_OPEN_SETTINGS___BUTTON')}
        onPress={() => void dispatch(openOptions('git'))}
      />
      <button
        type="button"
        className="toolbar-item with-text git-toggle"
        disabled={isGitFilesFiltersEmpty(filters)}
        onClick={() => dispatch(clearGitFilesFilters)}
      >
        {getText('GIT_HISTORY_FILTER_CLEAR_FILTERS')}
      </button>
      {isModels && (
        <ToolButton
          icon="filePlus2"
          className="toolbar-item"
          text={getText('GIT_CONTEXT_MODELS_SCREEN__CREATE_NEW_MODEL_BUTTON')}
          onPress={() => void dispatch(createNewProject())}
        />
      )}
    </>
  );
};
