/*
 * Lists the changed files of a comparison as rows of fixed height. Both the button above the list
 * and the rows dispatch reviewChanges with the same comparison; a row adds its path, so that the
 * review starts at that file.
 */
import type { Comparison, RepositoryFile } from '../../../common/git/records.ts';
import { getText } from '../../../config/texts/getText.ts';
import { useWindowDispatch } from '../../frame/hooks.tsx';
import { LongList } from '../../look/LongList.tsx';
import { FilePath } from '../files/FilePath.tsx';
import { FileStatus } from '../files/FileStatus.tsx';
import { reviewChanges } from '../review.ts';

interface ReviewListProps {
  readonly comparison: Comparison;
  /** Nothing as long as they are being looked for. */
  readonly files: readonly RepositoryFile[] | undefined;
}

/** The files that differ between two versions. A press shows what differs in one, and leads on to the others. */
export const ReviewList = ({ comparison, files }: ReviewListProps) => {
  // Has to stand above the early returns: React needs the same hooks in the same order on every
  // render, also while files is still undefined.
  const dispatch = useWindowDispatch();
  if (!files) return null;
  // An empty list is a finished search without a result and gets a text; undefined is a search
  // still running and shows nothing.
  if (files.length === 0) {
    return <p className="placeholder">{getText('GIT_CONTEXT_TABLE_PLACEHOLDER___NO_CHANGED_FILES_IN_COMMIT')}</p>;
  }
  return (
    <div className="git-review-list">
      <button type="button" className="button" onClick={() => void dispatch(reviewChanges(comparison))}>
        {getText('GIT_DETAIL_PANE___REVIEW_CHANGES_BUTTON')}
      </button>
      <LongList items={files} rowHeight={24} getKey={({ filePath }) => filePath}>
        {(file) => (
          <button
            key={file.filePath}
            type="button"
            className="list-row"
            title={getText('GIT_CONTEXT_ACTIONS__SHOW_DIFF')}
            onClick={() => void dispatch(reviewChanges(comparison, file.filePath))}
          >
            <FilePath file={file} />
            <span className="push">
              <FileStatus status={file.fileStatus} />
            </span>
          </button>
        )}
      </LongList>
    </div>
  );
};
