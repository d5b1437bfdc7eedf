import { getText } from '../../config/texts/getText.ts';
import type { Side, SideState } from './decide.ts';

/** Whether the merged model has an object as this side has it. A click is heard by what lies around it. */
export const SideBox = ({ side, isTaken, isMixed }: SideState & { readonly side: Side }) => {
  const text = getText(undefined, side === 'left' ? 'COMPARING___TAKE_LEFT' : 'COMPARING___TAKE_RIGHT');
  return (
    <span className="side-box" data-side={side} title={text}>
      <input
        ref={(element) => {
          if (element) element.indeterminate = isMixed;
        }}
        type="checkbox"
        className="check"
        tabIndex={-1}
        aria-label={text}
        checked={isTaken}
        readOnly
      />
    </span>
  );
};
