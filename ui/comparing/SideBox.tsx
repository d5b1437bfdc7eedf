import { getText } from '../../config/texts/getText.ts';
import { withShortcut } from '../frame/commands/shortcuts.ts';
import { isMac } from '../frame/isMac.tsx';
import type { Side, SideState } from './decide.ts';

/** They mean the object that is chosen in the trees. */
const shortcuts = { left: 'Alt+ArrowLeft', right: 'Alt+ArrowRight' };

interface SideBoxProps extends SideState {
  readonly side: Side;
  /** The box decides about the place of an object. */
  readonly isMove?: boolean;
  /** Why it can't be pressed. */
  readonly whyNot?: string | undefined;
  /** Without it, the element around the box handles the click. */
  readonly onPress?: () => void;
}

/** Whether the merged model has an object, or a property, as this side has it. */
export const SideBox = ({ side, isTaken, isMixed, isMove, whyNot, onPress }: SideBoxProps) => {
  const takeRight = isMove ? 'MODEL_COMPARISON_VIEW__APPROVE_MOVE_ACTION' : 'COMPARING___TAKE_RIGHT';
  const text = whyNot ?? getText(side === 'left' ? 'COMPARING___TAKE_LEFT' : takeRight);
  return (
    <span
      className="side-box"
      data-side={side}
      title={onPress ? text : withShortcut(text, shortcuts[side], isMac)}
      onClick={whyNot === undefined ? onPress : undefined}
    >
      <input
        ref={(element) => {
          if (element) element.indeterminate = isMixed;
        }}
        type="checkbox"
        className="check"
        tabIndex={onPress ? 0 : -1}
        aria-label={text}
        checked={isTaken}
        disabled={whyNot !== undefined}
        // The click goes on to what lies around it.
        onChange={() => {}}
      />
    </span>
  );
};
