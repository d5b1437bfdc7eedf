import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { applyKeyToAll } from '../../../modelling/edits/containerKeyFields.ts';
import { containerReplaced } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';
import { editFields } from '../fields/editFields.ts';

interface KeyChange {
  readonly bucketId: Id;
  /** The key's keyword with "Name" or "Type" behind it. */
  readonly fieldKeyword: string;
  /** Empty to take the key away. */
  readonly value: string;
}

/**
 * Changes the name or the type of a key that all entities of a container share, in the container and in each of them.
 */
export const changeContainerKey = ({ bucketId, fieldKeyword, value }: KeyChange): Thunk =>
  function changeContainerKeyAction(dispatch, getState) {
    const { buckets, collections = [] } = getState().mainModel;
    const before = indexById(buckets).get(bucketId);
    if (!before) return;

    const container = { ...before, [fieldKeyword]: value };
    dispatch(containerReplaced(container));
    const ids = collections.filter((entity) => entity.bucketId === bucketId).map(({ id }) => id);
    dispatch(
      editFields(
        ids.map((id) => [id]),
        (editing) => applyKeyToAll(editing, ids, { container, before, fieldKeyword }),
      ),
    );
  };
