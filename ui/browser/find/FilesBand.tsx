/*
 * Shows the controls for searching in files: a box for the files, buttons to choose them and to
 * start, and a line with the result. Files and results live in the navigation pane's state, so
 * this component keeps nothing itself. The text to search for belongs to the parent, which is told
 * through onFind before a search starts.
 */
import { getFileName } from '../../../common/fileName.ts';
import { getTargetText } from '../../../config/texts/getText.ts';
import { useWindowDispatch, useWindowState, useWording } from '../../frame/hooks.tsx';
import { ToolButton } from '../../look/ToolButton.tsx';
import { filesChosen } from '../navigationPane.ts';
import { clearSearch } from './findActions.ts';
import { chooseFilesToSearch, findInFiles } from './findInFiles.ts';

/** Which files are searched, and what came of it. */
export const FilesBand = ({ onFind }: { readonly onFind: () => void }) => {
  const dispatch = useWindowDispatch();
  const wording = useWording();
  // Either text typed by hand or a list of chosen paths. A list is shown by its file names only,
  // joined with commas; editing the box then sends the edited text in place of the list.
  const files = useWindowState(({ navigationPane }) => navigationPane.chosenFiles);
  const found = useWindowState(({ navigationPane }) => navigationPane.foundInFiles);
  const placeholder = getTargetText(wording, 'FIND_AND_REPLACE___FIND_IN_FILES');
  // The rows mix models with what was found in them, so only those of category model are counted.
  // Before a search the count is 0.
  const models = found?.rows.filter(({ category }) => category === 'model').length ?? 0;
  // Used by the button and by Enter. onFind goes first, so that text still waiting for a pause in
  // typing is handed over before the search in files is dispatched.
  const find = () => {
    onFind();
    void dispatch(findInFiles);
  };

  return (
    <>
      <div className="band">
        <input
          className="input"
          value={typeof files === 'string' ? files : files.map(getFileName).join(', ')}
          placeholder={placeholder}
          aria-label={placeholder}
          spellCheck={false}
          onChange={({ target }) => dispatch(filesChosen(target.value))}
          onKeyDown={({ key }) => key === 'Enter' && find()}
        />
        <ToolButton icon="folderOpen" text={placeholder} onPress={() => void dispatch(chooseFilesToSearch)} />
        <button
          type="button"
          className="button"
          title={getTargetText(wording, 'FIND_AND_REPLACE___SUBMIT_TOOLTIP')}
          onClick={find}
        >
          {getTargetText(wording, 'FIND_AND_REPLACE___SUBMIT')}
        </button>
      </div>
      <div className="band match-band">
        <output className="secondary">
          {found
            ? getTargetText(wording, 'FIND_AND_REPLACE___FOUND_IN_FILES', { matches: found.matches, models })
            : getTargetText(wording, 'MAIN_MENU___FIND_IN_FILES')}
        </output>
        <span className="push" />
        <ToolButton
          icon="x"
          text={getTargetText(wording, 'FIND_AND_REPLACE___CLEAR_SEARCH')}
          onPress={() => dispatch(clearSearch)}
        />
      </div>
    </>
  );
};
