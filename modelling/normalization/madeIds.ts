import { getAssociatedId, getNewGuid, type Id, withIdsOf } from '../../model/ids.ts';

/** Under which id normalizing makes an entity of a document or an array. */
export const getMadeId = (sourceId: Id): Id => withIdsOf(getAssociatedId('entity', sourceId), getNewGuid);

/** An entity that holds the plain values of an array is made of this. */
export const getValuesId = (arrayId: Id): Id => getAssociatedId('values', arrayId);
