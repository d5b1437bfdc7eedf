/*
 * Lists the files that one git action would take, read from the window state, so the list follows
 * when the state changes. PagedList cuts them into pages, and a press on a row dispatches
 * reviewChanges with the path of that file.
 */
import { getText } from '../../../config/texts/getText.ts';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { getFilesOfAction } from '../actions/runGitAction.ts';
import { FilePath } from '../files/FilePath.tsx';
import { FileStatus } from '../files/FileStatus.tsx';
import type { GitAction } from '../gitContext.ts';
import { reviewChanges } from '../review.ts';
import { PagedList } from './PagedList.tsx';

/** The files that the action takes. A press shows what has changed in one. */
export const ChangedFiles = ({ action }: { readonly action: GitAction }) => {
  const dispatch = useWindowDispatch();
  // The action decides which files are found, so two panels with different actions can show
  // different lists. When there are none, PagedList draws nothing at all, not even an empty frame.
  const files = useWindowState((state) => getFilesOfAction(state, action));
  return (
    <PagedList label={getText('GIT_CONTEXT_FILES_SCREEN__TITLE')} items={files}>
      {(file) => (
        <li key={file.filePath}>
          <button
            type="button"
            className="list-row"
            title={getText('GIT_CONTEXT_ACTIONS__SHOW_DIFF')}
            onClick={() => void dispatch(reviewChanges({ compareType: 'commit' }, file.filePath))}
          >
            <FilePath file={file} />
            <span className="push">
              <FileStatus status={file.fileStatus} />
            </span>
          </button>
        </li>
      )}
    </PagedList>
  );
};
