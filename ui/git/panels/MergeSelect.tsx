/*
 * Offers the merge types that fit the current conflicts on a SplitButton. Choosing one in the list
 * and pressing the button itself both dispatch endMerge with that type and the action given by the
 * caller. The last choice is kept in this component only, so it is gone when the component is
 * unmounted.
 */
import { useState } from 'react';
import type { MergeType } from '../../../common/git/records.ts';
import { findText, getText } from '../../../config/texts/getText.ts';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import type { GitAction } from '../gitContext.ts';
import { getMergeTypes, mergeTypes } from './mergeTypes.ts';
import { endMerge } from './runPanel.ts';
import { SplitButton } from './SplitButton.tsx';

/** What can be done about a merge that has stopped. A choice is made at once, and stays on the button. */
export const MergeSelect = ({ action }: { readonly action: GitAction }) => {
  const dispatch = useWindowDispatch();
  // Undefined until something is chosen. SplitButton then shows the first option, and does so
  // again when the chosen type is no longer offered.
  const [chosen, setChosen] = useState<MergeType>();
  const offered = getMergeTypes(useWindowState(({ gitContext }) => gitContext.mergeConflicts));
  return (
    <SplitButton
      isPrimary
      label={getText('GIT_CONTEXT_SOLVE_CONFLICTS_SCREEN___TITLE')}
      options={offered.map((value) => {
        const { label, description, warning } = mergeTypes[value];
        // A missing key stays undefined, so that no line for it is drawn in the list.
        const toText = (key: string | undefined) => (key === undefined ? undefined : findText(undefined, key));
        return { value, label: getText(label), description: toText(description), warning: toText(warning) };
      })}
      chosen={chosen}
      onChoose={(value) => {
        setChosen(value);
        void dispatch(endMerge(value, action));
      }}
      onPress={(value) => void dispatch(endMerge(value, action))}
    />
  );
};
