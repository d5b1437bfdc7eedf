/*
 * Shows a stopped merge and the ways to end it. The window state gives the conflicting files, the
 * obstacle that findMergeObstacle reports, and whether a merging action is running. The obstacle
 * alone decides between the placeholder and the bar with MergeSelect, and the table is added under
 * the bar when there are files to list.
 */
import { getText } from '../../../config/texts/getText.ts';
import { useWindowState } from '../../frame/hooks.tsx';
import { Icon } from '../../look/Icon.tsx';
import { FilePath } from '../files/FilePath.tsx';
import { getAction, type GitAction } from '../gitContext.ts';
import { ScreenFrame } from '../ScreenFrame.tsx';
import { GitTable, type Column } from '../table/GitTable.tsx';
import type { RepositoryFile } from '../../../common/git/records.ts';
import { MergeSelect } from './MergeSelect.tsx';
import { findMergeObstacle } from './obstacles.ts';
import './panels.css';

/**
 * Kept outside the component, so that GitTable gets the same array on each render. The title is
 * looked up once, when this module is loaded.
 */
const columns: readonly Column<RepositoryFile>[] = [
  {
    id: 'file',
    title: getText('GIT_CONTEXT_SOLVE_CONFLICTS_SCREEN_TABLE_COLUMN_TITLE__CONFLICTS'),
    width: '1fr',
    Cell: (file) => (
      <>
        <Icon name="triangleAlert" className="icon warning" />
        <FilePath file={file} />
      </>
    ),
  },
];

/** The actions that solve by themselves what they can. */
const merging: readonly GitAction[] = ['solveConflicts', 'pull', 'pullSubtree', 'merge', 'applyStash'];

/** The files that two sides have changed, and what can be done about them. */
const ConflictsScreen = () => {
  const title = getText('GIT_CONTEXT_SOLVE_CONFLICTS_SCREEN___TITLE');
  const conflicts = useWindowState(({ gitContext }) => gitContext.mergeConflicts);
  // One running action of the list is enough, since a pull or an applied stash can change the
  // conflicts as well.
  const isLoading = useWindowState((state) => merging.some((action) => getAction(state, action).isLoading));
  // Can be set while `conflicts` is empty. Then the bar is still shown, without a table, so that
  // the merge can be ended.
  const waiting = useWindowState(findMergeObstacle);
  return (
    <ScreenFrame title={title} isLoading={isLoading}>
      {waiting === undefined ? (
        <div className="placeholder">
          <Icon name="circleCheck" className="icon success" />
          {getText('GIT_CONTEXT_SOLVE_CONFLICTS_SCREEN_TABLE__NO_CONFLICTS_DETECTED')}
        </div>
      ) : (
        <>
          <div className="git-conflicts-bar">
            {waiting}
            <MergeSelect action="solveConflicts" />
          </div>
          {conflicts.length > 0 && (
            <GitTable
              id="conflicts"
              label={title}
              columns={columns}
              rows={conflicts}
              getKey={({ filePath }) => filePath}
              placeholder={null}
            />
          )}
        </>
      )}
    </ScreenFrame>
  );
};

export default ConflictsScreen;
