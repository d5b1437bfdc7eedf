/*
 * Splits the changed files over two lists: on the left those that the action skips, on the right
 * those that it takes. Only the skipped paths are stored, in the window state of the action, and
 * both lists are derived from them on each render. Clicks and keys in a list change one selection
 * that both share, while the four buttons and Enter write a new set of skipped paths, after which
 * the files appear on the other side.
 */
import allLeftIcon from 'lucide-static/icons/chevrons-left.svg?raw';
import allRightIcon from 'lucide-static/icons/chevrons-right.svg?raw';
import { useId, useState, type KeyboardEvent } from 'react';
import type { RepositoryFile } from '../../../common/git/records.ts';
import { getText } from '../../../config/texts/getText.ts';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { Icon } from '../../look/Icon.tsx';
import { LongList } from '../../look/LongList.tsx';
import { ToolButton } from '../../look/ToolButton.tsx';
import { getAction, gitActionChanged, type GitAction } from '../gitContext.ts';
import { FilePath } from '../files/FilePath.tsx';
import { statusIcons } from '../files/FileStatus.tsx';
import { getChangedFiles } from '../repositoryFiles.ts';
import type { FileChoice } from './panel.ts';
import { selectFiles, type FilePress } from './selectFiles.ts';

interface FilesSelectorProps extends FileChoice {
  readonly action: GitAction;
}

/** Two lists between which a person moves the files that the action takes, and those that it leaves. */
export const FilesSelector = ({ action, later, now }: FilesSelectorProps) => {
  const dispatch = useWindowDispatch();
  const changed = useWindowState(({ gitContext }) => getChangedFiles(gitContext.files));
  // A file that isn't named here is taken, so a newly changed file starts on the right. A skipped
  // path that is no longer among the changed files shows in neither list.
  const { filesToSkip } = useWindowState((state) => getAction(state, action));
  const [selected, setSelected] = useState<readonly string[]>([]);
  const skipped = new Set(filesToSkip);
  const left = changed.filter(({ filePath }) => skipped.has(filePath));
  const right = changed.filter(({ filePath }) => !skipped.has(filePath));
  // The side of the selection gives the direction of the move. One selected file on the right is
  // enough to make it go left.
  const isRight = right.some(({ filePath }) => selected.includes(filePath));
  // Replaces the whole list of skipped paths, so callers pass the complete new list and not only
  // what changed.
  const skip = (paths: readonly string[]) => dispatch(gitActionChanged({ action, filesToSkip: paths }));
  const moveSelected = () => {
    const chosen = new Set(selected);
    // With 'a' skipped and 'b' selected, 'b' is on the right, so the result is 'a' and 'b'; the
    // Set keeps a path from being stored twice. The selection stays, so 'b' is now selected on the
    // left, and a second move takes it out again and leaves only 'a'.
    skip(isRight ? [...new Set([...filesToSkip, ...selected])] : filesToSkip.filter((path) => !chosen.has(path)));
  };

  const leftTitle = getText(later);
  const rightTitle = getText(now);
  // Screen readers don't see where the arrow of a button points, so each button has a name of its own.
  const all = getText('GIT_CONTEXT_ACTIONS__MOVE_ALL_FILES');
  const some = getText('GIT_CONTEXT_ACTIONS__MOVE_ALL_SELECTED_FILE');
  // Both lists get the same selection and the same move, so Enter does the same as the enabled
  // arrow button, whichever list has the focus.
  const lists = { selected, onSelect: setSelected, onMove: moveSelected };
  return (
    <div className="git-files-selector">
      <FileList title={leftTitle} files={left} {...lists} />
      <div>
        <ToolButton
          icon={{ drawing: allLeftIcon }}
          text={`${all}: ${leftTitle}`}
          isDisabled={right.length === 0}
          onPress={() => skip(changed.map(({ filePath }) => filePath))}
        />
        <ToolButton
          icon="chevronLeft"
          text={`${some}: ${leftTitle}`}
          isDisabled={selected.length === 0 || !isRight}
          onPress={moveSelected}
        />
        <ToolButton
          icon="chevronRight"
          text={`${some}: ${rightTitle}`}
          isDisabled={selected.length === 0 || isRight}
          onPress={moveSelected}
        />
        <ToolButton
          icon={{ drawing: allRightIcon }}
          text={`${all}: ${rightTitle}`}
          isDisabled={left.length === 0}
          onPress={() => skip([])}
        />
      </div>
      <FileList title={rightTitle} files={right} {...lists} />
    </div>
  );
};

interface FileListProps {
  readonly title: string;
  readonly files: readonly RepositoryFile[];
  readonly selected: readonly string[];
  readonly onSelect: (selected: readonly string[]) => void;
  readonly onMove: () => void;
}

/** The arrows walk, the space bar selects, and Enter moves what is selected. */
const FileList = ({ title, files, selected, onSelect, onMove }: FileListProps) => {
  // Prefix for the ids of the title and the rows, such as the prefix followed by 0 for the first
  // row. It differs between the two lists, which would otherwise point at each other's rows.
  const id = useId();
  const [active, setActive] = useState(0);
  const paths = files.map(({ filePath }) => filePath);
  // The list can shrink after a move while `active` stays. With `active` 9 and 4 files left, the
  // last row, 3, becomes current. In an empty list this is -1, which `press` ignores because there
  // is no such path.
  const current = Math.min(active, files.length - 1);
  const chosen = new Set(selected);
  // Clicks and the space bar come through here, and so does walking with Shift. selectFiles works
  // out the new selection from the paths of this list and the way of pressing.
  const press = (index: number, how: FilePress['how']) => {
    const pressed = paths[index];
    if (pressed === undefined) return;
    setActive(index);
    onSelect(selectFiles(selected, { files: paths, pressed, how }));
  };
  const goTo = (index: number, event: KeyboardEvent) => {
    // Keeps the walk inside the list: up from row 0 stays at 0, and down from the last row stays
    // there. An empty list gives 0.
    const next = Math.max(0, Math.min(index, files.length - 1));
    // Shift extends the selection to the row that is reached, unless that row is selected already.
    // Without Shift only the active row moves, and the selection stays as it is.
    if (event.shiftKey && !chosen.has(paths[next] ?? '')) press(next, 'range');
    setActive(next);
    // The focus stays on the list box, so the browser doesn't scroll to the active row by itself.
    // A row that isn't in the document is passed over.
    document.getElementById(`${id}${next}`)?.scrollIntoView({ block: 'nearest' });
  };
  const pressKey = (event: KeyboardEvent) => {
    const act = {
      ArrowDown: () => goTo(current + 1, event),
      ArrowUp: () => goTo(current - 1, event),
      Home: () => goTo(0, event),
      End: () => goTo(files.length - 1, event),
      ' ': () => press(current, 'toggle'),
      Enter: onMove,
    }[event.key];
    // Keys without an entry, such as Tab, keep what the browser does with them. For the others
    // that must be prevented, or the arrows and the space bar would scroll the list too.
    if (!act) return;
    event.preventDefault();
    act();
  };

  return (
    <section>
      <h3 id={`${id}title`}>
        {title} <span className="count">{files.length}</span>
      </h3>
      <div
        className="scroll"
        role="listbox"
        aria-multiselectable
        aria-labelledby={`${id}title`}
        aria-activedescendant={files.length > 0 ? `${id}${current}` : undefined}
        tabIndex={0}
        onKeyDown={pressKey}
      >
        <LongList items={files} rowHeight={24} getKey={({ filePath }) => filePath}>
          {(file, index) => (
            <div
              key={file.filePath}
              id={`${id}${index}`}
              className="list-row"
              role="option"
              aria-selected={chosen.has(file.filePath)}
              data-is-active={index === current}
              onClick={({ shiftKey, ctrlKey, metaKey }) =>
                press(index, shiftKey ? 'range' : ctrlKey || metaKey ? 'toggle' : 'only')
              }
            >
              {file.fileStatus && <Icon name={statusIcons[file.fileStatus]} />}
              <FilePath file={file} />
            </div>
          )}
        </LongList>
      </div>
    </section>
  );
};
