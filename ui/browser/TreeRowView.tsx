import { memo, type ReactNode } from 'react';
import { Icon, type IconName } from '../look/Icon.tsx';
import { LongName, type LongNameProps } from '../look/LongName.tsx';
import { TreeLines } from '../look/TreeLines.tsx';
import type { DropPosition } from './dropRows.ts';
import { splitAtMatches } from './find/searchExpression.ts';
import { isDraggable } from './dropRows.ts';
import type { RowCategory, TreeRow } from './rows/treeRow.ts';
import { rowHeight } from './useRowWindow.tsx';

export const rowIcons: Readonly<Partial<Record<RowCategory, IconName>>> = {
  model: 'layers',
  diagramView: 'workflow',
  bucket: 'database',
  'undefined-bucket': 'database',
  collection: 'table2',
  nestedCollection: 'table2',
  view: 'eye',
  relationship: 'spline',
  graphConnection: 'spline',
  decorativeSymbol: 'stickyNote',
};

export interface TreeRowProps {
  readonly row: TreeRow;
  readonly index: number;
  readonly name: string;
  /** A note behind the name, such as that it is a pattern for many. */
  readonly note: string;
  readonly keys: string;
  readonly type: string;
  /** What is wrong with the object, for who can't see the sign. */
  readonly error: string;
  readonly isSelected: boolean;
  /** The row is collapsed over something that is selected. */
  readonly hidesSelected: boolean;
  /** The keyboard is here, or comes here first. */
  readonly isCurrent: boolean;
  /** Whether the row is the counted one of all matches: Enter goes to the next from there. */
  readonly isMatch: boolean;
  /** The object was deleted. Its row stays empty until the others close up. */
  readonly isGone?: boolean;
  /** Undefined for a row with nothing to open. */
  readonly isExpanded: boolean | undefined;
  readonly dropPosition: DropPosition | undefined;
  /** What is searched, when it is searched in names. */
  readonly expression: RegExp | undefined;
  /** The editor of the name while it is being typed. */
  readonly editor: ReactNode;
}

/** One row. The tree around it handles its events, and finds the row by `data-index`. */
export const TreeRowView = memo(function TreeRowView({
  row,
  index,
  name,
  note,
  keys,
  type,
  error,
  isSelected,
  hidesSelected,
  isCurrent,
  isMatch,
  isGone,
  isExpanded,
  dropPosition,
  expression,
  editor,
}: TreeRowProps) {
  const icon = row.item.type === 'rectangle' ? 'squareDashed' : rowIcons[row.category];

  return (
    <div
      className="tree-row"
      role="treeitem"
      title={name}
      aria-level={row.lines.length + 1}
      aria-expanded={isExpanded}
      aria-selected={isSelected || undefined}
      tabIndex={isCurrent ? 0 : -1}
      draggable={isDraggable(row) && !editor}
      data-index={index}
      data-hides-selected={hidesSelected || undefined}
      data-drop={dropPosition}
      data-match={isMatch || undefined}
      data-gone={isGone || undefined}
      data-deactivated={row.item.isActivated === false || undefined}
      style={{ top: index * rowHeight }}
    >
      <TreeLines lines={row.lines} />
      <button type="button" className="tree-toggle" tabIndex={-1} aria-hidden aria-expanded={isExpanded} />
      {icon && <Icon name={icon} />}
      {editor || (
        <span className="name">
          <LongName name={name} {...(expression && highlight(name, expression))} />
        </span>
      )}
      {note && (
        <span className="count" title={note}>
          {note}
        </span>
      )}
      {row.count !== undefined && <span className="count">{row.count}</span>}
      {keys && <span className="key">{keys}</span>}
      {error && (
        // Beside a long name, there is little room for the reason that a relationship has as its note.
        <span
          className="row-error"
          role="img"
          aria-label={error}
          title={(row.category === 'relationship' && note) || error}
        >
          <Icon name="circleX" className="icon error" />
        </span>
      )}
      {type && (
        <span className="type" title={type}>
          {type}
        </span>
      )}
    </div>
  );
});

/** A match may reach from the one part of a long name into the other. */
const highlight = (name: string, expression: RegExp): Pick<LongNameProps, 'mark' | 'match'> => {
  let next = 0;
  const pieces = splitAtMatches(name, expression).map((piece) => {
    next += piece.text.length;
    return { ...piece, from: next - piece.text.length, to: next };
  });
  const first = pieces.find(({ isMatch }) => isMatch);
  return {
    mark: (part, start) =>
      pieces.map(({ isMatch, from, to }) => {
        const text = name.slice(Math.max(from, start), Math.min(to, start + part.length));
        return text && (isMatch ? <mark key={from}>{text}</mark> : <span key={from}>{text}</span>);
      }),
    match: first && { start: first.from, end: first.to },
  };
};
