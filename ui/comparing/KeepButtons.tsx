import { getText, type TextKey } from '../../config/texts/getText.ts';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { comparedFileChanged, type ShownFile } from './comparing.ts';
import type { Side } from './decide.ts';

const sides = ['left', 'right'] as const;

/** A file that is no model can't be merged: its conflict is solved by taking one side whole. */
export const KeepButtons = ({ file }: { readonly file: ShownFile }) => {
  const dispatch = useWindowDispatch();
  const isAsked = useWindowState(({ comparing: { request } }) => Boolean(request?.merge) && !request?.isReview);
  if (!isAsked) return null;

  return (
    <div className="keep-buttons">
      {sides.map((side) => (
        <button
          key={side}
          type="button"
          className="button"
          aria-pressed={file.kept === side}
          onClick={() => dispatch(comparedFileChanged({ kept: file.kept === side ? undefined : side }))}
        >
          {getText(getWord(file, side))}
        </button>
      ))}
      {hasBothSides(file) && <p className="secondary">{getText('MODEL_COMPARISON_VIEW__KEPT_WHOLE')}</p>}
    </div>
  );
};

const hasBothSides = ({ sides: { left, right } }: ShownFile): boolean => left.text !== '' && right.text !== '';

/** Where one side has deleted the file, the buttons say whether it goes or stays. */
const getWord = (file: ShownFile, side: Side): TextKey => {
  if (hasBothSides(file)) {
    return side === 'left'
      ? 'MODEL_COMPARISON_VIEW__KEEP_LOCAL_CHANGES'
      : 'MODEL_COMPARISON_VIEW__KEEP_INCOMING_CHANGES';
  }
  return file.sides[side].text === '' ? 'MODEL_COMPARISON_VIEW__DELETE_FILE' : 'MODEL_COMPARISON_VIEW__KEEP_FILE';
};
