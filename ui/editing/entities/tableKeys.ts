/*
 * Keeps the partition and sort key of a table as flags on its fields, and the local indexes in
 * line with them. Edits by field path are turned into a table and a field id and end in
 * `changeTableKey`, which moves the flag and then updates the indexes in the same edit. Changing
 * the type of an index goes through the same index update.
 */
import type { Field } from '../../../model/field.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import { mapList } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { isEqual } from '../../../common/records.ts';
import { omit } from '../../../model/objects.ts';
import { isGroup } from '../../../model/referenceDiff.ts';
import { changeChildren, getChildren, getParentPath } from '../../../modelling/edits/fieldTree.ts';
import { changeItem } from '../../../modelling/edits/itemAccess.ts';
import { getReferenceRootPath } from '../../../modelling/owners.ts';
import type { Thunk } from '../../store/store.ts';
import { editFields } from '../fields/editFields.ts';
import { changeItemProperty, type PropertyChange } from '../items/changeItemProperty.ts';

/** The two parts of the key of a table that is spread over partitions. Each is a field that says so itself. */
export type TableKey = 'partitionKey' | 'sortKey';

/**
 * Looks only at the table's direct children and takes the first with the flag. Without one the
 * result is undefined, not an empty path.
 */
export const findTableKey = (model: Model, tableId: Id, key: TableKey): IdPath | undefined => {
  const field = getChildren(model, [tableId]).find((each) => each[key] === true);
  return field && [...getParentPath(model, [tableId]), field.id];
};

/** Makes another field a part of its table's key, or none. A field can't be both parts. */
export const changeTableKey = ({
  tableId,
  key,
  fieldId,
}: {
  readonly tableId: Id;
  readonly key: TableKey;
  readonly fieldId: Id | undefined;
}): Thunk =>
  function changeTableKeyAction(dispatch) {
    // With key partitionKey and fieldId day, day drops both flags and gets the new one, customer
    // drops its partitionKey, and a field without that flag is returned as the same object. An
    // undefined fieldId matches no field, so the flag is just removed.
    const mark = (field: Field): Field => {
      if (field.id === fieldId) return { ...omit(field, ['partitionKey', 'sortKey']), [key]: true };
      return field[key] ? omit(field, [key]) : field;
    };
    // The indexes are updated from the model in which the flag has moved already. In the other
    // order they would get the old key.
    dispatch(
      editFields([[tableId]], ({ model }) =>
        updateLocalIndexes(
          changeChildren(model, [tableId], (fields) => mapList(fields, mark)),
          tableId,
        ),
      ),
    );
  };

/** A local index has the partition key of its table, whichever that is. */
const updateLocalIndexes = (model: Model, tableId: Id): Model => {
  const keyId = findTableKey(model, tableId, 'partitionKey')?.at(-1);
  // A table without a partition key gives an empty list, which local indexes then take over too.
  const partitionKey = keyId ? [{ keyId }] : [];
  return changeItem(model, { category: 'collection', path: [tableId] }, (table) => {
    const { indexes } = table;
    if (!isGroup(indexes)) return table;
    // Other indexes keep their own partition key. An index that agrees already stays the same
    // object, which lets the check below return the table unchanged.
    const updated = mapList(indexes, (index) =>
      index.lsi === true && !isEqual(index.partitionKey ?? [], partitionKey) ? { ...index, partitionKey } : index,
    );
    return updated === indexes ? table : { ...table, indexes: updated };
  });
};

interface FieldOfTable {
  readonly path: IdPath;
}

export const changePartitionKey = ({ path }: FieldOfTable): Thunk => changeToField('partitionKey', path);
export const changeSortKey = ({ path }: FieldOfTable): Thunk => changeToField('sortKey', path);

const changeToField = (key: TableKey, path: IdPath): Thunk =>
  function changeTableKeyAction(dispatch, getState) {
    // The field may be reached through a reference, so the id comes from the resolved path, while
    // the table is the first id of the path given.
    const fieldId = getReferenceRootPath(getState().mainModel, path).at(-1);
    dispatch(changeTableKey({ tableId: path[0] ?? '', key, fieldId }));
  };

/** A local index has a sort key of its own. */
export const changeIndexType = (change: PropertyChange): Thunk =>
  function changeIndexTypeAction(dispatch, getState) {
    // Has to run first, since the index update below passes over an index whose `lsi` isn't true
    // yet. Any value but true ends here, and the index keeps its keys.
    dispatch(changeItemProperty(change));
    if (change.value !== true) return;

    const [tableId = ''] = (change.selected ?? getState().selection.selectedObject).path;
    dispatch(editFields([[tableId]], ({ model }) => updateLocalIndexes(model, tableId)));
    // Reuses the rest of the change, so it reaches the same index.
    dispatch(changeItemProperty({ ...change, fieldKeyword: 'includeSortKey', value: true }));
  };
