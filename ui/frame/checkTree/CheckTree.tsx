/*
 * Draws a searchable tree with checkboxes for dialogs. Its state lives in the dialog through
 * `useCheckTree`; each action computes a new state with a function from `checkTree.ts` and hands
 * it to `setState`. The nodes that pass the search and the filter are worked out once and shared
 * by the tools and the rows. From them comes a flat list of rows, of which only those near the
 * visible part are drawn, while the tree element keeps the focus and handles the keys.
 */
import { useVirtualizer } from '@tanstack/react-virtual';
import { useId, useMemo, useRef, useState, type KeyboardEvent } from 'react';
import { getTargetText } from '../../../config/texts/getText.ts';
import { HighlightedText } from '../../look/HighlightedText.tsx';
import { Icon } from '../../look/Icon.tsx';
import { ToolButton } from '../../look/ToolButton.tsx';
import { TreeLines } from '../../look/TreeLines.tsx';
import { useWording } from '../hooks.tsx';
import { SearchInput } from '../../look/SearchInput.tsx';
import './checkTree.css';
import {
  countChosen,
  createCheckTree,
  getShownNodes,
  hasViews,
  listRows,
  onItemSearch,
  onItemToggled,
  onTreeCheckChange,
  onTreeCollapseAll,
  onTreeFilterViews,
  onTreeOrderChange,
  type CheckCount,
  type CheckNode,
  type CheckRow,
  type CheckTreeOptions,
  type CheckTreeState,
} from './checkTree.ts';
import { getChildrenCountLabel } from './modelNodes.ts';

export interface CheckTreeControl {
  readonly state: CheckTreeState;
  readonly setState: (state: CheckTreeState) => void;
  /** A pending node was opened. */
  readonly load?: (node: CheckNode) => void;
}

/** The dialog holds the tree, so that it can read what is chosen. For other nodes it is drawn with another `key`. */
export const useCheckTree = (
  getFirstNodes: () => readonly CheckNode[],
  options?: CheckTreeOptions,
): CheckTreeControl => {
  // The nodes are read only when the component is first mounted. Later results of `getFirstNodes`
  // have no effect, hence the new `key` for other nodes.
  const [state, setState] = useState(() => createCheckTree(getFirstNodes(), options));
  return { state, setState };
};

interface TreeProps {
  readonly tree: CheckTreeControl;
}

/** The main part of a `modal-body`: a search, and a tree with a checkbox in each row. */
export const CheckTree = ({ tree, label }: TreeProps & { readonly label: string }) => {
  const shown = useMemo(() => getShownNodes(tree.state), [tree.state]);
  return (
    <section className="modal-main check-tree">
      <Tools tree={tree} shown={shown} />
      <Rows tree={tree} shown={shown} label={label} />
    </section>
  );
};

/** The count in the footer: "7 of 312". */
export const ChosenCount = ({ tree: { state } }: TreeProps) => {
  // The search is cleared for the count, so the numbers in the footer don't shrink while someone
  // types.
  const count = countChosen(state, getShownNodes({ ...state, searchFilter: '' }));
  return <span className="secondary">{getTargetText(useWording(), 'MODAL_WINDOW___CHOSEN_OF_ALL', { ...count })}</span>;
};

interface ShownProps extends TreeProps {
  readonly shown: readonly CheckNode[];
}

/**
 * The box for all works on `shown`, so with a search it checks only what was found.
 */
const Tools = ({ tree: { state, setState }, shown }: ShownProps) => {
  const wording = useWording();
  const find = getTargetText(wording, 'MODAL_WINDOW___FIND_BY_NAME');
  // A single collapsed node is enough for the button to offer expanding all.
  const isCollapsed = state.collapsed.size > 0;
  return (
    <>
      <div className="modal-tools">
        <SearchInput
          label={find}
          value={state.searchFilter}
          onChange={(text) => setState(onItemSearch(state, text))}
          onKeyDown={goDownToTree}
        />
        <ToolButton
          icon="arrowDownAZ"
          text={getTargetText(wording, 'MODAL_WINDOW___REVERSE_ORDER')}
          onPress={() => setState(onTreeOrderChange(state))}
        />
        <ToolButton
          icon={isCollapsed ? 'chevronsUpDown' : 'chevronsDownUp'}
          text={getTargetText(wording, isCollapsed ? 'TOOLBAR___EXPAND_ALL' : 'MODAL_WINDOW_COLLAPSE_ALL')}
          onPress={() => setState(onTreeCollapseAll(state, !isCollapsed))}
        />
      </div>
      <div className="modal-tools">
        <label className="option">
          <Box count={countChosen(state, shown)} onPress={() => setState(onTreeCheckChange(state, shown))} />
          {getTargetText(wording, 'TOOLBAR___SELECT_ALL')}
        </label>
        {hasViews(state.nodes) && (
          <label className="option push">
            {getTargetText(wording, 'MODAL_WINDOW_INCLUDE_VIEWS')}
            <input
              className="switch"
              type="checkbox"
              role="switch"
              checked={state.showViews}
              onChange={() => setState(onTreeFilterViews(state))}
            />
          </label>
        )}
      </div>
    </>
  );
};

const goDownToTree = (event: KeyboardEvent<HTMLElement>): void => {
  if (event.key !== 'ArrowDown') return;
  // Keeps the key from its usual effect in the input, as the focus moves to the tree of the same
  // `check-tree` section.
  event.preventDefault();
  event.currentTarget.closest('.check-tree')?.querySelector<HTMLElement>('[role="tree"]')?.focus();
};

interface BoxProps {
  readonly count: CheckCount;
  /** Without this the box only shows the state: its row is what is pressed, and what assistive tools read. */
  readonly onPress?: () => void;
}

/**
 * The mixed state is no HTML attribute and has to be set on the element through the ref. With 3 of
 * 7 chosen the box is mixed, with 7 of 7 it is checked. With 0 of 0 it is unchecked and disabled,
 * which the test for more than zero ensures.
 */
const Box = ({ count: { chosen, all }, onPress }: BoxProps) => (
  <input
    ref={(box) => void (box && (box.indeterminate = chosen > 0 && chosen < all))}
    className="check"
    type="checkbox"
    checked={chosen > 0 && chosen === all}
    disabled={all === 0}
    inert={!onPress}
    onChange={() => onPress?.()}
  />
);

/**
 * In pixels. It serves both the virtualizer's estimate and the position of each row, so the two
 * must agree: row 10 starts at 240.
 */
const rowHeight = 24;

/** The focus stays on the tree, since the row that the keyboard is at may be scrolled out of the page. */
const Rows = ({ tree, shown, label }: ShownProps & { readonly label: string }) => {
  const { state, setState } = tree;
  const wording = useWording();
  const treeId = useId();
  const scroll = useRef<HTMLDivElement>(null);
  const rows = useMemo(() => listRows(shown, state.collapsed), [shown, state.collapsed]);
  const [wanted, setWanted] = useState(0);
  // A search or a collapse can leave fewer rows than the one last visited, so the index is limited
  // here. Without rows it is -1, which finds no row, and the keys do nothing.
  const current = Math.min(wanted, rows.length - 1);
  const virtualizer = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroll.current,
    estimateSize: () => rowHeight,
    overscan: 10,
  });

  const goTo = (index: number) => {
    // Callers may aim past either end: with 6 rows, PageDown from row 3 asks for 13 and gets 5.
    const next = Math.max(0, Math.min(rows.length - 1, index));
    setWanted(next);
    virtualizer.scrollToIndex(next);
  };
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    const row = rows[current];
    if (!row) return;
    const toggle = () => toggleRow(tree, row);
    // The parent is the nearest row above with shorter `lines`, as that string grows with the
    // depth and is empty at the top level.
    const findParent = () =>
      rows.findLastIndex(({ lines }, index) => index < current && lines.length < row.lines.length);
    // The key picks one of these functions and only that one runs. Other keys find nothing and
    // keep their usual effect.
    const act = {
      ArrowDown: () => goTo(current + 1),
      ArrowUp: () => goTo(current - 1),
      PageDown: () => goTo(current + 10),
      PageUp: () => goTo(current - 10),
      Home: () => goTo(0),
      End: () => goTo(rows.length),
      // Opens a closed row, or goes to the row below an open one. For a row without children
      // `isExpanded` is undefined, and nothing happens.
      ArrowRight: () => (row.isExpanded === false ? toggle() : row.isExpanded && goTo(current + 1)),
      // Closes an open row, otherwise goes to the parent. A row at the top level has none, so it
      // is excluded before the search, which would give -1.
      ArrowLeft: () => (row.isExpanded ? toggle() : row.lines !== '' && goTo(findParent())),
      ' ': () => row.isDisabled || setState(onTreeCheckChange(state, [row.node])),
      // Enter submits the surrounding form by its own button, since the focus is on the tree and
      // not in an input.
      Enter: () => scroll.current?.closest('form')?.querySelector<HTMLElement>('[type="submit"]')?.click(),
    }[event.key];
    // Also for a key that has no effect at this row, so that the page doesn't scroll instead.
    if (act) event.preventDefault();
    act?.();
  };

  if (rows.length === 0)
    return <p className="tree secondary">{getTargetText(wording, 'FIND_AND_REPLACE___NO_MATCHES')}</p>;
  return (
    <div
      ref={scroll}
      className="scroll tree"
      role="tree"
      aria-label={label}
      aria-activedescendant={`${treeId}${current}`}
      tabIndex={0}
      onKeyDown={onKeyDown}
    >
      <div style={{ height: virtualizer.getTotalSize() }}>
        {virtualizer.getVirtualItems().map(({ index }) => {
          const row = rows[index] as CheckRow;
          return (
            <Row
              key={row.key}
              tree={tree}
              row={row}
              id={`${treeId}${index}`}
              index={index}
              isCurrent={index === current}
              onVisit={setWanted}
            />
          );
        })}
      </div>
    </div>
  );
};

/**
 * A pending node has no children to show yet, so it is handed to `load` and its state isn't
 * toggled. Without `load` nothing happens.
 */
const toggleRow = ({ state, setState, load }: CheckTreeControl, { key, node }: CheckRow): void =>
  node.isPending ? load?.(node) : setState(onItemToggled(state, key));

const icons = {
  model: 'layers',
  bucket: 'database',
  collection: 'table2',
  view: 'eye',
  relationship: 'spline',
  diagramView: 'workflow',
  key: 'keyRound',
  folder: 'folder',
  file: 'file',
} as const;

interface RowProps extends TreeProps {
  readonly row: CheckRow;
  readonly id: string;
  readonly index: number;
  readonly isCurrent: boolean;
  readonly onVisit: (index: number) => void;
}

const Row = ({ tree, row, id, index, isCurrent, onVisit }: RowProps) => {
  const { state, setState } = tree;
  const { node, lines, isExpanded, isDisabled } = row;
  const wording = useWording();
  // A disabled row counts as 0 of 0, which makes its box unchecked and disabled too.
  const count = countChosen(state, isDisabled ? [] : [node]);
  // A row without a name but with a text to load is only a button: it has no box, and a press
  // anywhere on it acts like the toggle.
  const isButton = node.name === '' && node.loadText !== undefined;
  return (
    <div
      id={id}
      className="tree-row"
      role="treeitem"
      title={node.name}
      aria-level={lines.length + 1}
      aria-expanded={isExpanded}
      aria-checked={count.chosen > 0 && (count.chosen === count.all || 'mixed')}
      aria-disabled={isDisabled && !isButton}
      data-current={isCurrent || undefined}
      style={{ top: index * rowHeight }}
      onClick={({ target }) => {
        // The row that is clicked becomes the current one, so the arrow keys go on from there.
        onVisit(index);
        // Only a row that can be expanded has a working toggle. A press elsewhere on it changes
        // the check, unless it is disabled.
        const isToggle = isExpanded !== undefined && (target as Element).matches('.tree-toggle, .tree-load');
        if (isToggle || isButton) toggleRow(tree, row);
        else if (!isDisabled) setState(onTreeCheckChange(state, [node]));
      }}
    >
      <TreeLines lines={lines} />
      <i className="tree-toggle" aria-hidden aria-expanded={isExpanded} />
      {!isButton && <Box count={count} />}
      {node.kind && <Icon name={icons[node.kind]} />}
      {!isButton && (
        <span className="name">
          <HighlightedText text={node.name} template={state.searchFilter.trim()} />
        </span>
      )}
      {node.loadText ? (
        <span className="type tree-load">{node.loadText}</span>
      ) : (
        <span className="type">{node.note ?? getChildrenCountLabel(wording, node)}</span>
      )}
    </div>
  );
};
