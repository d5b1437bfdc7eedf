/*
 * Has two texts compared by a thunk and draws the result as a windowed list, in which only the
 * rows near the visible part exist. useLines gives the compared lines, createLineList arranges
 * them for the chosen layout, and listChanges finds the rows that the pager leads to. A container
 * as high as all rows together keeps the scrollbar right, and each drawn row is put at its own
 * height in it. An obstacle in the sides takes the place of the lines.
 */
import columns from 'lucide-static/icons/columns-2.svg?raw';
import { useEffect, useMemo, useState } from 'react';
import { getText } from '../../config/texts/getText.ts';
import type { ComparedLines } from '../../compare/lines/compareLines.ts';
import { getDrawnRows, useRowWindow, rowHeight } from '../browser/useRowWindow.tsx';
import { useWindowDispatch } from '../frame/hooks.tsx';
import { ToolButton } from '../look/ToolButton.tsx';
import { ColumnTitles } from './ColumnTitles.tsx';
import type { ShownFile } from './comparing.ts';
import { KeepButtons } from './KeepButtons.tsx';
import { createLineList, getLineAt, listChanges, type LineLayout } from './lineList.ts';
import { Pager } from './Pager.tsx';
import { compareTexts } from './sideTexts.ts';

/** Two texts line by line, side by side or one below the other. */
export const LineComparison = ({ file }: { readonly file: ShownFile }) => {
  const { sides } = file;
  const lines = useLines(sides);
  const [layout, setLayout] = useState<LineLayout>('split');
  const [change, setChange] = useState(0);
  const { scroller, first, last, onScroll, showRow } = useRowWindow();
  // Switching the layout only arranges the lines anew; the texts aren't compared again. Until the
  // first result there is no list.
  const list = useMemo(() => lines && createLineList(lines, layout), [lines, layout]);
  // These are places in this very list, so they have to be found again for each layout. The memo
  // also keeps the array the same between renders: a new one each time would make the effect below
  // scroll back over and over.
  const changes = useMemo(() => (list ? listChanges(list) : []), [list]);
  const go = (index: number) => {
    setChange(index);
    // The index counts changes, while showRow wants a row. With changes at rows 4 and 20, go(1)
    // shows row 20.
    showRow(changes[index] ?? 0);
  };
  // Leads to the first change of each new list, or to the top if there is none. showRow has to
  // stay the same function between renders, or this would run again and undo the user's scrolling.
  useEffect(() => showRow(changes[0] ?? 0), [changes, showRow]);

  return (
    <div className="comparison-main">
      <ColumnTitles columns={['left', 'right']} {...sides}>
        {changes.length > 0 && (
          <Pager index={change} length={changes.length} text="MODAL_WINDOW___DIFF_OUT_OF" onGo={go} />
        )}
        {!sides.obstacle && (
          <ToolButton
            icon={{ drawing: columns }}
            text={getText('COMPARING___SIDE_BY_SIDE')}
            isPressed={layout === 'split'}
            onPress={() => setLayout(layout === 'split' ? 'inline' : 'split')}
          />
        )}
      </ColumnTitles>
      {!file.comparison && <KeepButtons file={file} />}
      <div
        ref={scroller}
        className={`scroll compared-lines ${layout}`}
        tabIndex={0}
        role="group"
        data-autofocus
        onScroll={onScroll}
      >
        {sides.obstacle && <p className="placeholder">{sides.obstacle}</p>}
        {list && !sides.obstacle && (
          <div style={{ height: list.length * rowHeight }}>
            {getDrawnRows(first, Math.min(last, list.length), first).map((place) => {
              // The place counts from the start of the whole list, not from the first drawn row.
              // Place 50 therefore stands at 50 * rowHeight, however far the list is scrolled.
              const line = getLineAt(list, place);
              return (
                line && (
                  <div key={place} className="compared-line" style={{ top: place * rowHeight }}>
                    {line.map(({ side, number, text, mark }) => (
                      <span key={side} className="line-half" data-mark={mark}>
                        <span className="line-number">{number}</span>
                        <span className="line-sign">{mark === 'deleted' ? '−' : mark === 'added' ? '+' : ''}</span>
                        <code title={text.length > 80 ? text.trim() : undefined}>{text}</code>
                      </span>
                    ))}
                  </div>
                )
              );
            })}
          </div>
        )}
      </div>
    </div>
  );
};

/**
 * The comparison runs again whenever sides is another object, even one with equal texts, so its
 * reference should change only with its content.
 */
const useLines = (sides: ShownFile['sides']): ComparedLines | undefined => {
  const dispatch = useWindowDispatch();
  const [lines, setLines] = useState<ComparedLines>();
  useEffect(() => {
    // Each run of the effect has its own flag. The clean-up lowers it when the sides change or the
    // component goes, so an earlier comparison that ends late can't replace the newer lines.
    let isAwaited = true;
    void dispatch(compareTexts(sides)).then((compared) => {
      if (isAwaited) setLines(compared);
    });
    return () => {
      isAwaited = false;
    };
  }, [sides, dispatch]);
  // While a new pair is being compared, this still holds the lines of the previous one. It is
  // undefined only before the first result.
  return lines;
};
