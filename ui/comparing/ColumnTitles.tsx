/*
 * Draws the band of titles above the compared columns, with the buttons that decide everything
 * listed at once. The column list sets the order and tells whether merging is possible: without a
 * merged column, the sides show no button for taking them. Presses are dispatched to the store,
 * and the buttons are disabled while nothing is listed.
 */
import chevronsLeft from 'lucide-static/icons/chevrons-left.svg?raw';
import chevronsRight from 'lucide-static/icons/chevrons-right.svg?raw';
import type { ReactNode } from 'react';
import { getText } from '../../config/texts/getText.ts';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { Icon } from '../look/Icon.tsx';
import { ToolButton } from '../look/ToolButton.tsx';
import type { ComparedSide } from './comparedFile.ts';
import { decideKind, isAnythingListed, mergeAll } from './decideListed.ts';
import type { Column } from './rowMarks.ts';

interface ColumnTitlesProps {
  readonly columns: readonly Column[];
  readonly left: ComparedSide;
  readonly right: ComparedSide;
  readonly children?: ReactNode;
}

/**
 * The arrows point from a side towards the merged column between them, so the left side has the
 * chevrons that point right. The texts are keys, looked up when the button is drawn.
 */
const allOfSide = {
  left: { icon: { drawing: chevronsRight }, text: 'MODEL_COMPARISON_VIEW__RESET_OPTION_LEFT' },
  right: { icon: { drawing: chevronsLeft }, text: 'MODEL_COMPARISON_VIEW__RESET_OPTION_RIGHT' },
} as const;

/** What stands over each side, and what takes all that is listed from it. */
export const ColumnTitles = ({ columns, children, ...sides }: ColumnTitlesProps) => {
  const dispatch = useWindowDispatch();
  const isListed = useWindowState(isAnythingListed);
  return (
    <div className="column-titles band">
      {columns.map((column) => {
        // This branch returns early, which leaves just left and right as possible columns below.
        // Both lookups by column there depend on that, as neither object has an entry for merged.
        if (column === 'merged') {
          return (
            <h3 key={column}>
              <span className="name">{getText('MODAL_WINDOW___MERGE_MODEL_NAME')}</span>
              <button
                type="button"
                className="button"
                title={getText('TOOLTIPS___UNCHECK') + getText('TOOLTIPS___CHECK_ALL_RESOLUTIONS')}
                disabled={!isListed}
                onClick={() => dispatch(decideKind('all', false))}
              >
                {getText('MODEL_COMPARISON_VIEW__RESET_OPTION_IGNORE')}
              </button>
            </h3>
          );
        }
        // The note, where there is one, replaces the title as the tooltip, while the visible name
        // stays the title. The button for opening a side appears just for sides that bring an
        // action for it.
        const { title, detail, note, open } = sides[column];
        const all = allOfSide[column];
        return (
          <h3 key={column} title={note ?? title}>
            <span className="name">{title}</span>
            {detail && <span className="secondary name">{detail}</span>}
            {open && (
              <ToolButton
                icon="squareArrowOutUpRight"
                text={getText('MODAL_WINDOW___OPEN_IN_NEW_INSTANCE__TITLE')}
                onPress={() => void dispatch(open)}
              />
            )}
            {columns.includes('merged') && (
              <button type="button" className="button" disabled={!isListed} onClick={() => dispatch(mergeAll(column))}>
                <Icon name={all.icon} />
                {getText(all.text)}
              </button>
            )}
          </h3>
        );
      })}
      {children && <div className="column-tools">{children}</div>}
    </div>
  );
};
