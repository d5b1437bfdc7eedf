import { getAssociatedId, getNewGuid, type Id, withIdsOf } from '../../model/ids.ts';

/** The id of the entity that is made of a document or an array. */
export const getMadeId = (sourceId: Id): Id => withIdsOf(getAssociatedId('entity', sourceId), getNewGuid);

/** The id from which the entity for an array's plain values is made. */
export const getValuesId = (arrayId: Id): Id => getAssociatedId('values', arrayId);
