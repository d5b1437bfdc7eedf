/*
 * Shows how many exact matches the search has and which one is counted, with buttons to step to a
 * neighbour or clear the search. All it displays is read from the window state, and the buttons
 * only hand on thunks that change that state, so the band keeps nothing of its own.
 */
import { getTargetText } from '../../../config/texts/getText.ts';
import { ActionButton } from '../../frame/ActionButton.tsx';
import { useWindowState, useWording } from '../../frame/hooks.tsx';
import { getCurrentMatch, getFindings } from '../shownRows.ts';
import { clearSearch, findNext, findPrevious } from './findActions.ts';
import { createSearchExpression } from './searchExpression.ts';

/** How many matches there are, and the way from one to the next. */
export const MatchBand = () => {
  const wording = useWording();
  // Without findings the count is 0, and with an index of 0 both step buttons are disabled: 0 < 1
  // and 0 + 1 >= 0.
  const count = useWindowState((state) => getFindings(state)?.exactMatchedItems.length ?? 0);
  const index = useWindowState(getCurrentMatch);
  // Decides only between the two texts for a count of 0.
  const isWrong = useWindowState(({ navigationPane }) => !createSearchExpression(navigationPane.search));

  return (
    <div className="band match-band">
      <output className="secondary">
        {count > 0
          ? getTargetText(wording, 'FIND_AND_REPLACE___MATCH_OF', { index: index + 1, count })
          : getTargetText(
              wording,
              isWrong ? 'FIND_AND_REPLACE___UNFINISHED_EXPRESSION' : 'FIND_AND_REPLACE___NO_MATCHES',
            )}
      </output>
      <span className="push" />
      <ActionButton
        icon="chevronUp"
        isStep
        text={getTargetText(wording, 'FIND_AND_REPLACE___FIND_PREVIOUS_TOOLTIP')}
        isDisabled={index < 1}
        run={findPrevious}
      />
      <ActionButton
        icon="chevronDown"
        isStep
        text={getTargetText(wording, 'FIND_AND_REPLACE___FIND_NEXT_TOOLTIP')}
        isDisabled={index + 1 >= count}
        run={findNext}
      />
      <ActionButton
        icon="x"
        text={getTargetText(wording, 'FIND_AND_REPLACE___CLEAR_SEARCH')}
        isDisabled={false}
        run={clearSearch}
      />
    </div>
  );
};
