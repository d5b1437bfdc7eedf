/*
 * Draws the filters above the history and turns each choice into a change of the filters in
 * gitHistory. The controls keep no choice here: they read it from the state and dispatch only
 * their own key, so one filter can be changed without naming the others. Options are computed when
 * a control asks for them with its search text, from the remotes, branches, tags and files of
 * gitContext and from the authors of gitHistory. Choosing a remote also affects which branches and
 * tags are offered.
 */
import { getFileName } from '../../../common/fileName.ts';
import { getText } from '../../../config/texts/getText.ts';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { Check } from '../../look/Check.tsx';
import { Icon } from '../../look/Icon.tsx';
import { addNewRemote } from '../newRemote/addRemote.ts';
import { findOptions } from '../searchOption.ts';
import { ChoiceFilter } from '../table/ChoiceFilter.tsx';
import { TextFilter } from '../table/TextFilter.tsx';
import { getBranchTagOptions, getFileOptions } from './filterOptions.ts';
import { clearHistoryScreenFilters, gitHistoryChanged, isNarrowed, setHistoryViewFilter } from './historyPage.ts';
import { removeRemote } from './removeRemote.ts';

/**
 * For names that are shown just as they are stored. It takes a single parameter, so it can be
 * handed to map directly, which also passes an index.
 */
const toOption = (value: string) => ({ value, label: value });

/** What the history is narrowed to. */
export const HistoryFilters = () => {
  const dispatch = useWindowDispatch();
  // The whole context is kept because getBranchTagOptions takes it as one argument, together with
  // the chosen remote.
  const repository = useWindowState(({ gitContext }) => gitContext);
  const { filters, authors } = useWindowState(({ gitHistory }) => gitHistory);
  // Only the message gets a default, as its text field needs a string. The others stay undefined
  // while they aren't set, which also leaves their chosenTitle undefined, so that the plain title
  // remains.
  const { commitMessage = '', author, branchTag, fileName, remote } = filters;
  return (
    <>
      <TextFilter
        label={getText('GIT_HISTORY_FILTER_BY_COMMIT_MESSAGE_PLACEHOLDER')}
        value={commitMessage}
        onChange={(value) => dispatch(setHistoryViewFilter({ commitMessage: value }))}
      />
      <ChoiceFilter
        title={getText('GIT_HISTORY_FILTER_BY_REMOTE_TITLE')}
        chosenTitle={remote && getText('GIT_HISTORY_FILTER_BY_REMOTE_SELECTED_TITLE', { name: remote.value })}
        value={remote?.value}
        getOptions={(search) =>
          findOptions(
            repository.remotes.map(({ name }) => toOption(name)),
            search,
          )
        }
        onChange={(option) => dispatch(setHistoryViewFilter({ remote: option }))}
        removal={{
          text: getText('GIT_DETAIL_PANE___TAB_DELETE'),
          // Puts no condition on removal: it is offered for each remote in the list.
          isOffered: () => true,
          // The value of an option is the name of the remote, as toOption made it, and that name
          // is what removeRemote gets.
          onRemove: ({ value }) => void dispatch(removeRemote(value)),
        }}
        footer={
          <button type="button" className="menu-item" onClick={() => void dispatch(addNewRemote)}>
            <Icon name="plus" />
            {getText('GIT_HISTORY_FILTER_BY_REMOTE_ADD_NEW_REMOTE')}
          </button>
        }
      />
      <FileFilter filePath={fileName?.filePath} />
      <ChoiceFilter
        title={getText('GIT_HISTORY_FILTER_BY_BRANCH_TAG_TITLE')}
        chosenTitle={
          branchTag &&
          getText(
            branchTag.type === 'tag'
              ? 'GIT_HISTORY_FILTER_BY_MODEL_SELECTED_TAG_TITLE'
              : 'GIT_HISTORY_FILTER_BY_MODEL_SELECTED_BRANCH_TITLE',
            { name: branchTag.value },
          )
        }
        value={branchTag?.value}
        getOptions={(search) => findOptions(getBranchTagOptions(repository, remote?.value), search)}
        onChange={(option) =>
          dispatch(setHistoryViewFilter({ branchTag: option && { value: option.value, type: option.kind } }))
        }
      />
      <ChoiceFilter
        title={getText('GIT_HISTORY_FILTER_BY_AUTHOR_TITLE')}
        chosenTitle={author && getText('GIT_HISTORY_FILTER_BY_AUTHOR_SELECTED_TITLE', { name: author.value })}
        value={author?.value}
        getOptions={(search) => findOptions(authors.map(toOption), search)}
        onChange={(option) => dispatch(setHistoryViewFilter({ author: option && { value: option.value } }))}
      />
      <button
        type="button"
        className="toolbar-item with-text git-toggle"
        disabled={!isNarrowed(filters)}
        onClick={() => dispatch(clearHistoryScreenFilters)}
      >
        {getText('GIT_HISTORY_FILTER_CLEAR_FILTERS')}
      </button>
    </>
  );
};

/** Lists models, until the person wants all files. */
const FileFilter = ({ filePath }: { readonly filePath: string | undefined }) => {
  // A component of its own, beside the other filters, because it needs the files of the repository
  // and the switch between models and all files.
  const dispatch = useWindowDispatch();
  const files = useWindowState(({ gitContext }) => gitContext.files);
  // Lies beside the filters in gitHistory, not among them. Ticking the box changes which files are
  // offered, but doesn't by itself count as narrowing the history or enable the button that clears
  // the filters.
  const showAllFiles = useWindowState(({ gitHistory }) => gitHistory.showAllFiles);
  // Decides only the wording of the title. A path that is no longer among the files, such as that
  // of a deleted model, is therefore called a file. Without a chosen path nothing matches, and no
  // title is built.
  const isModel = files.some((file) => file.filePath === filePath && file.isQuorvelanModel);
  return (
    <ChoiceFilter
      title={getText('GIT_HISTORY_FILTER_BY_MODEL_TITLE')}
      chosenTitle={
        filePath &&
        getText(
          isModel
            ? 'GIT_HISTORY_FILTER_BY_MODEL_SELECTED_MODEL_TITLE'
            : 'GIT_HISTORY_FILTER_BY_MODEL_SELECTED_FILE_TITLE',
          { fileName: getFileName(filePath) },
        )
      }
      value={filePath}
      getOptions={(search) => findOptions(getFileOptions(files, showAllFiles), search)}
      onChange={(option) => dispatch(setHistoryViewFilter({ fileName: option && { filePath: option.value } }))}
      footer={
        <Check
          label={getText('GIT_HISTORY_FILTER_BY_MODEL_SHOW_ALL_FILES_TITLE')}
          value={showAllFiles}
          onChange={(value) => dispatch(gitHistoryChanged({ showAllFiles: value }))}
        />
      }
    />
  );
};
