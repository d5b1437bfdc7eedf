/*
 * Folds and unfolds the rows of boxes by editing one list in the layout, `collapsedNodes`, which
 * holds the keys of folded rows. Keys come from paths, with the entity's id in front, so rows
 * inside another are found by the start of their key. Each action ends by fitting the entities
 * concerned, since their content has become shorter or longer. The two checks tell from the same
 * path helpers whether folding or unfolding would change something.
 */
import type { TreeItem } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import { getItemByPath } from '../../../modelling/navigation.ts';
import { getReferenceRootPath } from '../../../modelling/owners.ts';
import { getRowKey } from '../../../diagrams/scene/fieldRows.ts';
import { changeLayout } from '../../store/layout.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { getSelectedItems } from '../selection/selectObjects.ts';
import { autoExpandEntities } from './fitBoxes.ts';

/** Folds or unfolds one row of a box. */
export const toggleRow = (key: string, isExpanded: boolean): Thunk =>
  function toggleRowAction(dispatch) {
    dispatch(
      changeLayout(({ collapsedNodes = [], ...layout }) => {
        // The key is taken out in both cases, so folding a row twice still leaves it in the list
        // once.
        const others = collapsedNodes.filter((each) => each !== key);
        return { ...layout, collapsedNodes: isExpanded ? others : [...others, key] };
      }),
    );
    // The entity's id is what stands before the first dot: `e1.f2.f3` gives `e1`. The key must
    // therefore be that of a row, not of an entity alone.
    dispatch(autoExpandEntities([key.slice(0, key.indexOf('.'))]));
  };

/** Folds the rows that are selected; of an entity, all rows in it that can be folded. */
export const collapseEntityRows: Thunk = function collapseEntityRowsAction(dispatch, getState) {
  const paths = findFoldableRows(getState());
  dispatch(
    changeLayout((layout) => ({
      ...layout,
      collapsedNodes: [...new Set([...(layout.collapsedNodes ?? []), ...paths.map(getRowKey)])],
    })),
  );
  dispatch(autoExpandEntities(paths.flatMap(([id]) => id ?? [])));
};

/**
 * A path with more than one part is a row and counts itself, if it can be folded. A path with one
 * part is an entity and gives its direct properties that can be folded; deeper ones aren't
 * collected. An empty path gives nothing.
 */
export const findFoldableRows = ({ mainModel, selection }: WindowState): readonly IdPath[] =>
  getSelectedItems(selection).flatMap((selected) => {
    const path = getReferenceRootPath(mainModel, selected.path);
    const item = path.length > 0 ? getItemByPath(mainModel, path) : undefined;
    if (path.length > 1) return item && canFold(item) ? [path] : [];
    return (item?.properties ?? []).filter(canFold).map(({ id }) => [...path, id]);
  });

/**
 * A reference can be folded even without properties of its own.
 */
const canFold = ({ type, properties = [] }: TreeItem): boolean => type === 'reference' || properties.length > 0;

/**
 * True as soon as one foldable row isn't folded yet.
 */
export const canFoldRows = (state: WindowState): boolean => {
  const folded = new Set(state.layout.collapsedNodes);
  return findFoldableRows(state).some((path) => !folded.has(getRowKey(path)));
};

export const canUnfoldRows = (state: WindowState): boolean =>
  (state.layout.collapsedNodes ?? []).some(createInsideCheck(listSelectedPaths(state)));

const listSelectedPaths = ({ mainModel, selection }: WindowState): readonly IdPath[] =>
  getSelectedItems(selection).map(({ path }) => getReferenceRootPath(mainModel, path));

/**
 * The dot at the end of both sides keeps the comparison to whole ids. For `e1.f1`, the keys
 * `e1.f1` and `e1.f1.f2` are inside, but `e1.f10` is not. Without paths, nothing is inside.
 */
const createInsideCheck = (paths: readonly IdPath[]) => {
  const starts = paths.map((path) => `${getRowKey(path)}.`);
  return (key: string): boolean => starts.some((start) => `${key}.`.startsWith(start));
};

/** Unfolds what is selected, with all rows in it. */
export const expandEntityRows: Thunk = function expandEntityRowsAction(dispatch, getState) {
  // Starts from the selected paths, not from foldable rows, so folded rows at any depth below them
  // are opened too.
  const paths = listSelectedPaths(getState());
  const isInside = createInsideCheck(paths);

  dispatch(
    changeLayout((layout) => ({
      ...layout,
      collapsedNodes: (layout.collapsedNodes ?? []).filter((key) => !isInside(key)),
    })),
  );
  dispatch(autoExpandEntities(paths.flatMap(([id]) => id ?? [])));
};
