/*
 * Shows the button that applies the panel's script to an instance, with a field for the number of
 * samples where the script generates them in bulk. Target and panel together decide whether the
 * button appears at all and whether it asks for a number. Submitting the small form loads the code
 * that applies scripts and hands it the panel and the number.
 */
import { useState } from 'react';
import { getTargetText } from '../../config/texts/getText.ts';
import { canApply, getKind, hasSamples } from '../../formats/scripts/kinds.ts';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { Icon } from '../look/Icon.tsx';
import { getTarget } from '../store/targets.ts';
import type { Panel } from './panels.ts';
import { getNumberBounds } from './scriptForm.ts';

/** The panel shows one sample of each entity. How many a server gets is said here. */
export const ApplyButton = ({ panel, isDisabled }: { readonly panel: Panel; readonly isDisabled: boolean }) => {
  const dispatch = useWindowDispatch();
  const target = useWindowState(getTarget);
  const choice = { target, ...panel };
  const kind = getKind(choice);
  // Kept as text, so that the field can be empty while somebody types. The kind's own number, or
  // 1, is only the starting value.
  const [count, setCount] = useState(String(kind.numberOfDocumentsOptions?.value ?? 1));
  // Stays below the hooks, which React needs to run in the same order at each render.
  if (!canApply(choice)) return undefined;

  const asksForCount = kind.generateSamplesInBulk && hasSamples(choice, panel.additionalOptions);
  const apply = async () => {
    // Loaded at the first use, so the panel can show without this code.
    const { applyFromPanel } = await import('./applyFromPanel.ts');
    // An empty text would become 0 here, but the browser checks the required field and its bounds
    // before it fires submit.
    await dispatch(applyFromPanel(panel, asksForCount ? Number(count) : 1));
  };

  return (
    <form
      className="script-apply"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load a page.
        event.preventDefault();
        void apply();
      }}
    >
      {asksForCount && (
        <label className="option">
          {getTargetText(target, 'MODAL_WINDOW___NUMBER_OF_DOCS_PER_ENTITY')}
          <input
            type="number"
            className="input"
            required
            {...getNumberBounds(kind)}
            value={count}
            onChange={(event) => setCount(event.target.value)}
          />
        </label>
      )}
      <button type="submit" className="toolbar-item with-text" disabled={isDisabled}>
        <Icon name="circlePlay" />
        {getTargetText(target, 'CENTRAL_PANE___APPLY_SCRIPT_TO_INSTANCE')}
      </button>
    </form>
  );
};
