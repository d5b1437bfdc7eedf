import leftIcon from 'lucide-static/icons/panel-left.svg?raw';
import rightIcon from 'lucide-static/icons/panel-right.svg?raw';
import { useState } from 'react';
import { getText } from '../../../config/texts/getText.ts';
import type { ShownItem } from '../../frame/commands/commands.ts';
import { useWindowDispatch } from '../../frame/hooks.tsx';
import { ToolButton } from '../../look/ToolButton.tsx';
import { reviewChanges } from '../review.ts';

const sides = [
  {
    side: 'from',
    icon: { drawing: leftIcon },
    text: getText('GIT_HISTORY_VIEW_CONTEXT_MENU___SELECT_AS_LEFT_PANE'),
  },
  {
    side: 'to',
    icon: { drawing: rightIcon },
    text: getText('GIT_HISTORY_VIEW_CONTEXT_MENU___SELECT_AS_RIGHT_PANE'),
  },
] as const;

interface Marks {
  readonly from?: string | undefined;
  readonly to?: string | undefined;
}

export interface ComparisonMarks extends Marks {
  /** Marks a commit as one side, or takes the mark back. */
  readonly mark: (side: keyof Marks, hash: string) => void;
}

/** Two commits of a table that a person wants to compare. */
export const useComparisonMarks = (): ComparisonMarks => {
  const [marks, setMarks] = useState<Marks>({});
  return {
    ...marks,
    mark: (side, hash) => setMarks({ ...marks, [side]: marks[side] === hash ? undefined : hash }),
  };
};

interface MarkButtonsProps {
  readonly marks: ComparisonMarks;
  readonly hash: string;
}

/** Stand in the row of a commit. */
export const MarkButtons = ({ marks, hash }: MarkButtonsProps) =>
  sides.map(({ side, icon, text }) => (
    <ToolButton
      key={side}
      icon={icon}
      text={text}
      isPressed={marks[side] === hash}
      onPress={() => marks.mark(side, hash)}
    />
  ));

/** The marks as entries for the menu of the row. */
export const listMarkEntries = ({ marks, hash }: MarkButtonsProps): readonly ShownItem[] =>
  sides.map(({ side, text }) => ({
    id: side,
    text,
    isEnabled: true,
    isTicked: marks[side] === hash,
    run: () => marks.mark(side, hash),
  }));

interface CompareButtonProps {
  readonly marks: Marks;
  /** The file whose history this is: the comparison begins with it. */
  readonly filePath?: string | undefined;
}

export const CompareButton = ({ marks: { from, to }, filePath }: CompareButtonProps) => {
  const dispatch = useWindowDispatch();
  return (
    <span title={getText('GIT_HISTORY_VIEW_COMPARE_BUTTON_TOOLTIP')}>
      <button
        type="button"
        className="button"
        disabled={!from || !to}
        onClick={() =>
          from && to && void dispatch(reviewChanges({ compareType: 'history', comparisonData: { from, to } }, filePath))
        }
      >
        {getText('GIT_HISTORY_VIEW_COMPARE_BUTTON')}
      </button>
    </span>
  );
};
