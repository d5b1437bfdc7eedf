import type { Field, TreeItem } from '../../../model/field.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { mapList } from '../../../model/lists.ts';
import { omit } from '../../../model/objects.ts';
import type { Thunk } from '../../store/store.ts';
import { editFields } from '../fields/editFields.ts';
import { changeChildren } from '../../../modelling/edits/fieldTree.ts';
import { changeItemProperty, type PropertyChange } from '../items/changeItemProperty.ts';

/** The two parts of the key of a table that is spread over partitions. Each is a field that says so itself. */
export type TableKey = 'partitionKey' | 'sortKey';

export const findTableKey = (table: TreeItem | undefined, key: TableKey): Field | undefined =>
  table?.properties?.find((field) => field[key] === true);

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
    dispatch(
      editFields([[tableId]], ({ model }) =>
        changeChildren(model, [tableId], (fields) =>
          mapList(fields, (field) => {
            if (field.id === fieldId) return { ...omit(field, ['partitionKey', 'sortKey']), [key]: true };
            return field[key] ? omit(field, [key]) : field;
          }),
        ),
      ),
    );
  };

interface FieldOfTable {
  readonly path: IdPath;
}

export const changePartitionKey = ({ path: [tableId = '', fieldId] }: FieldOfTable): Thunk =>
  changeTableKey({ tableId, key: 'partitionKey', fieldId });

export const changeSortKey = ({ path: [tableId = '', fieldId] }: FieldOfTable): Thunk =>
  changeTableKey({ tableId, key: 'sortKey', fieldId });

/** A local index is one with the partition key of its table, and a sort key of its own. */
export const changeIndexType = (change: PropertyChange): Thunk =>
  function changeIndexTypeAction(dispatch, getState) {
    dispatch(changeItemProperty(change));
    if (change.value !== true) return;

    const [tableId = ''] = (change.selected ?? getState().selection.selectedObject).path;
    const key = findTableKey(indexById(getState().mainModel.collections).get(tableId), 'partitionKey');
    dispatch(changeItemProperty({ ...change, fieldKeyword: 'partitionKey', value: key ? [{ keyId: key.id }] : [] }));
    dispatch(changeItemProperty({ ...change, fieldKeyword: 'includeSortKey', value: true }));
  };
