/*
 * Shows a place within a number of things, between buttons for the first, previous, next and last
 * one. It keeps no position of its own: a press hands an index to onGo, and the place changes only
 * when the owner passes that index back. The shortcuts merely appear in the tooltips; no key is
 * listened for here.
 */
import chevronFirst from 'lucide-static/icons/chevron-first.svg?raw';
import chevronLast from 'lucide-static/icons/chevron-last.svg?raw';
import { getText, type TextKey } from '../../config/texts/getText.ts';
import { withShortcut } from '../frame/commands/shortcuts.ts';
import { isMac } from '../frame/isMac.tsx';
import { ToolButton } from '../look/ToolButton.tsx';

interface PagerProps {
  /** -1 before the first one. */
  readonly index: number;
  readonly length: number;
  /** "Diff 3 out of 12" */
  readonly text: TextKey;
  /** The keys that lead to the one before, and to the next. */
  readonly shortcuts?: readonly [string, string];
  /**
   * Gets an index counted from 0. The button in the middle sends the current one again, which
   * leads back to it after scrolling away, and turns -1 into 0.
   */
  readonly onGo: (index: number) => void;
}

export const Pager = ({ index, length, text, shortcuts = ['', ''], onGo }: PagerProps) => {
  // With nothing to page through this is -1, which disables next and last for an index of -1 or 0
  // alike.
  const last = length - 1;
  // Shown from 1 and held within the range. For a length of 12, the indexes -1 and 0 both give 1,
  // and 11 gives 12. For a length of 0, the outer limit gives 0.
  const place = getText(text, { index: Math.min(Math.max(index, 0) + 1, length), length });
  return (
    <div className="pager" role="group" aria-label={place}>
      <ToolButton
        icon={{ drawing: chevronFirst }}
        text={getText('TOOLTIPS___FIRST')}
        isDisabled={index <= 0}
        onPress={() => onGo(0)}
      />
      <ToolButton
        icon="chevronLeft"
        isStep
        text={getText('TOOLTIPS___PREVIOUS')}
        title={withShortcut(getText('TOOLTIPS___PREVIOUS'), shortcuts[0], isMac)}
        isDisabled={index <= 0}
        onPress={() => onGo(index - 1)}
      />
      <button type="button" className="pager-place" onClick={() => onGo(Math.max(index, 0))}>
        {place}
      </button>
      <ToolButton
        icon="chevronRight"
        isStep
        text={getText('TOOLTIPS___NEXT')}
        title={withShortcut(getText('TOOLTIPS___NEXT'), shortcuts[1], isMac)}
        isDisabled={index >= last}
        onPress={() => onGo(index + 1)}
      />
      <ToolButton
        icon={{ drawing: chevronLast }}
        text={getText('TOOLTIPS___LAST')}
        isDisabled={index >= last}
        onPress={() => onGo(last)}
      />
    </div>
  );
};
