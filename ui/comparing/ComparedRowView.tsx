/*
 * Draws one row of the compared trees, with a cell for each column, and words its state for screen
 * readers. Each cell works out which item it shows, how it is marked, whose names it reads and
 * whether it has a box for taking a side. The row handles no events itself: the list finds it
 * through its data attributes, so these must stay in step with what the list looks for.
 */
import { memo } from 'react';
import type { Comparison, Decisions } from '../../compare/visual/comparison.ts';
import { getText } from '../../config/texts/getText.ts';
import type { Model } from '../../model/model.ts';
import { rowIcons } from '../browser/TreeRowView.tsx';
import { Icon } from '../look/Icon.tsx';
import { LongName } from '../look/LongName.tsx';
import { TreeLines } from '../look/TreeLines.tsx';
import { rowHeight } from '../browser/useRowWindow.tsx';
import { isMoveOnly } from '../../compare/visual/decisions.ts';
import { getSideBox, type Answer } from './decide.ts';
import { SideBox } from './SideBox.tsx';
import { MarkSign } from './MarkSign.tsx';
import { type createReaders, getRowLabel } from './rowLabels.ts';
import { getColumnMarks, getItemInColumn, type Column } from './rowMarks.ts';
import type { ShownRow } from './shownRows.ts';

interface ComparedRowProps {
  readonly comparison: Comparison;
  readonly shown: ShownRow;
  readonly index: number;
  readonly columns: readonly Column[];
  readonly readers: ReturnType<typeof createReaders>;
  readonly decisions: Decisions;
  readonly merged: Model | undefined;
  readonly answer: Answer;
  readonly isCurrent: boolean;
  readonly isUpdate: boolean;
  readonly showsDeviations: boolean;
  /** Whether an object is taken, for objects that can be left out of an update. */
  readonly isChosen: boolean | undefined;
  /** Undefined for a row with nothing to open. */
  readonly isExpanded: boolean | undefined;
}

/**
 * One object in all columns. The list around it handles its events, and finds the row by `data-index` and `data-side`.
 */
export const ComparedRowView = memo(function ComparedRowView(props: ComparedRowProps) {
  // The memo compares props shallowly, so a row is drawn again when one of them is a new object,
  // even with equal content.
  const { shown, index, columns, isCurrent, isExpanded } = props;
  // The row is placed by its index times the row height, because the list draws just a part of its
  // rows. The level counts the tree lines: none gives level 1, two give level 3. Just the current
  // row can be reached with Tab; the arrow keys are left to the list.
  return (
    <div
      className="compared-row"
      role="row"
      aria-level={shown.lines.length + 1}
      aria-expanded={isExpanded}
      aria-selected={isCurrent}
      aria-description={describeTaken(props)}
      tabIndex={isCurrent ? 0 : -1}
      data-index={index}
      data-autofocus={isCurrent || undefined}
      style={{ top: index * rowHeight }}
    >
      {columns.map((column) => (
        <Cell key={column} column={column} {...props} />
      ))}
    </div>
  );
});

const takenTexts = {
  left: 'COMPARING___TAKEN_LEFT',
  right: 'COMPARING___TAKEN_RIGHT',
  mixed: 'COMPARING___TAKEN_MIXED',
  none: 'COMPARING___TAKEN_NONE',
} as const;

/** What the boxes beside an object say, for people who hear them. */
export const describeTaken = ({
  shown,
  columns,
  answer,
  isChosen,
}: Pick<ComparedRowProps, 'shown' | 'columns' | 'answer' | 'isChosen'>): string | undefined => {
  // A choice to take or leave the object goes before the answer per side: taken reads as right,
  // left out reads as left.
  if (isChosen !== undefined) return getText(takenTexts[isChosen ? 'right' : 'left']);
  // A row without a difference of its own has nothing to say, nor has a view without a merged
  // column.
  return shown.row.types.length > 0 && columns.includes('merged') ? getText(takenTexts[answer]) : undefined;
};

const Cell = ({
  column,
  comparison,
  shown,
  readers,
  decisions,
  merged,
  answer,
  isExpanded,
  isUpdate,
  showsDeviations,
  isChosen,
  columns,
}: ComparedRowProps & { readonly column: Column }) => {
  const { row, lines } = shown;
  const place = { comparison, shown, column, decisions, merged, isUpdate, showsDeviations };
  const item = getItemInColumn(place);
  // The first mark sets the look of the cell. If it is a ghost, no signs are drawn at all; a ghost
  // further back is merely skipped among the signs.
  const marks = getColumnMarks(place, item !== undefined);
  const ofMerged = column === 'merged' ? readers.merged : undefined;
  // The merged column falls back on a side while there is no merged reader: the right one if the
  // object exists there, else the left. The right column reads from the left in the same way when
  // the row has no right object.
  const reader = ofMerged ?? readers[column === 'left' || !row.right ? 'left' : 'right'];
  const { name, keys, type } = item && reader ? getRowLabel(reader, shown, item) : { name: '', keys: '', type: '' };
  // This is set for the whole row, so cells without a box of their own still carry the attribute.
  const hasBoxes = isUpdate || columns.includes('merged');
  // Taking or leaving an object is a plain yes or no, so this box can't be mixed.
  const choice = isChosen === undefined ? undefined : { isTaken: isChosen, isMixed: false };
  // The side has the object, but this cell shows no item for it. Such a cell gets no box, as there
  // is nothing here that it would stand beside.
  const isInOtherRow = column !== 'merged' && row[column] && !item;
  const sideBox = column === 'merged' || isInOtherRow ? undefined : getSideBox(answer, row, column);
  // In an update just the right column has a box, and just for objects that can be left out.
  // Otherwise both sides have one, provided that a merged column is there to take them into.
  const box = isUpdate ? column === 'right' && choice : hasBoxes && sideBox;
  const icon = item && rowIcons[row.category === 'heading' ? 'root' : row.category];

  return (
    <div
      className="compared-cell"
      role="gridcell"
      data-mark={marks[0]}
      data-column={column}
      data-boxes={hasBoxes || undefined}
    >
      {box && column === 'right' && <SideBox side="right" isMove={isMoveOnly(row)} {...box} />}
      {marks.length > 0 && marks[0] !== 'ghost' && (
        <span className="compared-signs">
          {marks.map((mark) => mark !== 'ghost' && <MarkSign key={mark} mark={mark} />)}
        </span>
      )}
      <TreeLines lines={lines} />
      {item && <button type="button" className="tree-toggle" tabIndex={-1} aria-hidden aria-expanded={isExpanded} />}
      {icon && <Icon name={icon} />}
      {name && (
        <span className="name" title={name}>
          <LongName name={name} />
        </span>
      )}
      {keys && <span className="key">{keys}</span>}
      {type && (
        <span className="type" title={type}>
          {type}
        </span>
      )}
      {box && column === 'left' && <SideBox side="left" {...box} />}
    </div>
  );
};
