/*
 * Draws the footer of the comparison: pagers for files and differences, the buttons for merging,
 * and those that close or submit. What appears follows from the store, namely the request, the
 * file shown and whether merging is possible. The pagers dispatch the move, while submitting is
 * left to the form around the footer, as that button has no handler of its own.
 */
import { getText } from '../../config/texts/getText.ts';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { canMerge, getShownFile } from './comparing.ts';
import { KindButtons } from './KindButtons.tsx';
import { Pager } from './Pager.tsx';
import { getDifferenceIndex, getShownDifferences, goToDifference } from './rowActions.ts';
import { goToFile } from './runComparison.ts';

export const ComparisonFooter = ({ onClose }: { readonly onClose: () => void }) => {
  const dispatch = useWindowDispatch();
  const request = useWindowState(({ comparing }) => comparing.request);
  const hasMerged = useWindowState(canMerge);
  // While a save is running, both closing and submitting are disabled, so neither can cut in on
  // it.
  const isSaving = useWindowState(({ comparing }) => comparing.isSaving);
  const fileIndex = useWindowState(({ comparing }) => comparing.fileIndex);
  const differenceIndex = useWindowState(getDifferenceIndex);
  const differenceCount = useWindowState((state) => getShownDifferences(state).length);
  const file = useWindowState(getShownFile);
  // Without a file both names are undefined, which hides the pager for differences and the merge
  // buttons.
  const { comparison, isText } = file ?? {};
  // Counts 0 without a request. The pager for files needs at least two, so a single file shows
  // none.
  const fileCount = request?.files.length ?? 0;
  // Stepping through differences makes sense in the tree view alone, so the text view and a
  // comparison without differences leave it out.
  const isShowingModels = file && comparison && comparison.differences.length > 0 && !isText;

  return (
    <>
      {fileCount > 1 && (
        <Pager
          index={fileIndex}
          length={fileCount}
          text="MODAL_WINDOW___FILE_OUT_OF"
          onGo={(index) => void dispatch(goToFile(index))}
        />
      )}
      {isShowingModels && (
        <>
          <Pager
            index={differenceIndex}
            length={differenceCount}
            text="MODAL_WINDOW___DIFF_OUT_OF"
            shortcuts={['Alt+ArrowUp', 'Alt+ArrowDown']}
            onGo={(index) => dispatch(goToDifference(index))}
          />
          {hasMerged && <KindButtons file={{ ...file, comparison }} />}
        </>
      )}
      <button type="button" className="button push" disabled={isSaving} onClick={onClose}>
        {getText('MODAL_WINDOW___CLOSE')}
      </button>
      {request?.merge && (
        <button type="submit" className="button primary" disabled={isSaving}>
          {request.merge.action}
        </button>
      )}
    </>
  );
};
