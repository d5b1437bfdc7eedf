/*
 * Finds where the selected attribute is used, shows these places as a filtered model tree and goes
 * to the one that is picked. Both the check for uses and the tree read the uses through one
 * remembered search over the target, the model and the selected path. The tree is built from the
 * rows of the whole model, cut down to the uses and the rows that lead to them, and each use gets
 * a note on its kind. The dialog's answer is a selection, or nothing when it was closed.
 */
import { rememberLast } from '../../../common/memoize.ts';
import type { TextKey } from '../../../config/texts/getText.ts';
import { findText } from '../../../config/texts/getText.ts';
import { shownFieldCategories } from '../../../model/itemKinds.ts';
import type { SelectedItem } from '../../../model/selectedItem.ts';
import { getObjectName } from '../../../modelling/labels/objectName.ts';
import { getItemByPath } from '../../../modelling/navigation.ts';
import { findUses, type Use } from '../../../modelling/references/whereUsed.ts';
import { goToObject } from '../../editing/selection/goToObject.ts';
import { defineDialog, openDialog } from '../../frame/dialogs/dialogs.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { toListedRow, type ListedRow } from '../listed/listedRow.ts';
import { filterRows } from '../rows/filterRows.ts';
import { getModelRows } from '../rows/modelTree.ts';
import { getOwnerIds } from '../rows/rowList.ts';
import type { TreeRow } from '../rows/treeRow.ts';
import { getRowReader } from '../shownRows.ts';

export interface WhereUsed {
  readonly fieldName: string;
  readonly rows: readonly ListedRow[];
}

export const whereUsedDialog = defineDialog<WhereUsed, SelectedItem>('lineage');

/** Shows what uses the selected attribute, and goes to the use that the person picks. */
export const showLineageModal: Thunk<Promise<void>> = async function showLineageModalAction(dispatch, getState) {
  const state = getState();
  // The same check guards the action itself, so a call without a lineage to show ends before a
  // dialog opens.
  if (!hasLineage(state)) return;

  const { category, path } = state.selection.selectedObject;
  // A reference root has one path segment more than the field it belongs to, so the last segment
  // is cut off to find the field whose name goes into the heading.
  const field = getItemByPath(state.mainModel, category === 'referenceRoot' ? path.slice(0, -1) : path);
  const fieldName = field ? getObjectName(field, state.options.namingConvention.displayName) : '';
  const picked = await dispatch(openDialog(whereUsedDialog, { fieldName, rows: getLineageTree(state) }));
  if (picked) dispatch(goToObject(picked));
};

/** Whether anything uses the attribute besides the place where it stands. */
export const hasLineage = (state: WindowState): boolean => getUses(state).length > 1;

/** The rows of the uses, where the whole model has them: also those that a diagram view in front leaves out. */
const getLineageTree = (state: WindowState): readonly ListedRow[] => {
  const reader = getRowReader(state);
  // One place can hold several uses, so they are grouped under their joined path: a path of a, b
  // and c gets the key "a/b/c".
  const uses = Map.groupBy(getUses(state), ({ path }) => path.join('/'));
  const owners = new Set(getUses(state).flatMap(({ path }) => getOwnerIds(path)));
  // A row is looked up by its own path first. A reference root that has no entry of its own takes
  // the uses of the path one segment shorter, which is the field it stands for. Other rows without
  // an entry get an empty list.
  const usesOf = ({ category, selection }: TreeRow): readonly Use[] => {
    const { path = [] } = selection ?? {};
    return (
      uses.get(path.join('/')) ?? (category === 'referenceRoot' ? uses.get(path.slice(0, -1).join('/')) : []) ?? []
    );
  };
  // A kind without an entry in the notes adds nothing to the row, and trimming takes off the blank
  // that an empty name can leave at the edge of a text.
  const describe = ({ kind, name = '' }: Use) => findText(reader.target, notes[kind] ?? '', { name })?.trim();

  const { rows } = filterRows(getModelRows(reader), {
    isMatch: (row) => usesOf(row).length > 0,
    mayHold: (ownerId) => owners.has(ownerId),
  });
  // Two uses in one place give one row with both notes, separated by a comma. Rows kept for what
  // they hold get an empty note, and the dialog relies on that to choose a real use first.
  return rows.map((row) => toListedRow(reader, row, usesOf(row).map(describe).filter(Boolean).join(', ')));
};

const notes: Readonly<Partial<Record<Use['kind'], TextKey>>> = {
  origin: 'LINEAGE_VIEW___USE_ORIGIN',
  reference: 'LINEAGE_VIEW___USE_REFERENCE',
  parentKey: 'LINEAGE_VIEW___USE_PARENT_KEY',
  foreignKey: 'LINEAGE_VIEW___USE_FOREIGN_KEY',
  key: 'LINEAGE_VIEW___USE_KEY',
};

/**
 * For a category that isn't a shown field the list is empty, so the check for a lineage fails
 * without a search of the model.
 */
const getUses = (state: WindowState): readonly Use[] => {
  const { category, path } = state.selection.selectedObject;

  return shownFieldCategories.has(category) ? findLastUses(getTarget(state), state.mainModel, path) : [];
};

/**
 * One opening of the dialog asks for the uses three times, once for the check and twice for the
 * tree, with the same target, model and path.
 */
const findLastUses = rememberLast(findUses);
