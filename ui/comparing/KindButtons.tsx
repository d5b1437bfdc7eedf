/*
 * Draws a checkbox for each entry of differenceKinds, in the state that getKindStates works out
 * from the file, and dispatches decideKind when one is pressed. The sign for conflicts follows
 * without a box, and only if at least one difference is a conflict.
 */
import { getText } from '../../config/texts/getText.ts';
import { useWindowDispatch } from '../frame/hooks.tsx';
import { decideKind, differenceKinds, getKindStates, type ComparedFile } from './decideListed.ts';
import { MarkSign } from './MarkSign.tsx';
import { markTexts } from './rowMarks.ts';

/** Decides all listed differences of a kind at once, and says what their signs mean. */
export const KindButtons = ({ file }: { readonly file: ComparedFile }) => {
  const dispatch = useWindowDispatch();
  const states = getKindStates(file);
  return (
    <div className="kind-buttons">
      {differenceKinds.map(([kind, label]) => {
        // Without a state the box is disabled. A mixed one isn't 'checked', so its tooltip offers
        // to check it and pressing it sends true: the first press takes the whole kind, the next
        // one drops it.
        const state = states[kind];
        const isChecked = state === 'checked';
        const verb = getText(isChecked ? 'TOOLTIPS___UNCHECK' : 'TOOLTIPS___CHECK');
        const text = `${verb}${getText(label)}`;
        return (
          <label key={kind} className="option" title={text} aria-disabled={!state}>
            <input
              ref={(element) => {
                // HTML has no attribute for the mixed look, so it is set on the element. The
                // function is new at each render, which makes React call it again and keeps the
                // look in step with the state. React may also pass null when it lets go of the
                // element.
                if (element) element.indeterminate = state === 'mixed';
              }}
              type="checkbox"
              className="check"
              aria-label={text}
              checked={isChecked}
              disabled={!state}
              onChange={() => dispatch(decideKind(kind, !isChecked))}
            />
            {kind === 'all' ? (
              getText('COMPARING___ALL')
            ) : (
              <>
                <MarkSign mark={kind} />
                {getText(kind === 'deleted' ? 'COMPARING___KEEP_DELETED' : markTexts[kind])}
              </>
            )}
          </label>
        );
      })}
      {file.comparison.differences.some(({ isConflict }) => isConflict) && (
        <span className="option">
          <MarkSign mark="conflicted" />
          {getText(markTexts.conflicted)}
        </span>
      )}
    </div>
  );
};
