import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { beginsWith, isSamePath } from '../itemPaths.ts';
import { findWayToKey } from '../keys/keyFieldNames.ts';
import type { KeyRow } from '../keys/keyLinks.ts';
import { indexFields } from '../fieldIndex.ts';
import { getItemByPath, isReference, isThere } from '../navigation.ts';
import { resolveEntityReferenceDiff } from '../references/polyglot.ts';
import { getParentPath } from './fieldTree.ts';

/** Where an entity shows a field through references: at this path, if that leads through the entity, or else first. */
export const findKeyPath = (model: Model, entityId: Id, keyId: Id, path?: IdPath): IdPath | undefined => {
  const entity = indexById(model.collections).get(entityId);
  const fields = entity && resolveEntityReferenceDiff({ model, reference: entity })?.properties;
  const way = findWayToKey({ fields, keyId, model, path });
  return way.length > 0
    ? way.reduce<IdPath>((above, { item }) => [...getParentPath(model, above), item.id], [entityId])
    : undefined;
};

/**
 * A key with a mere id means the first use of a definition in its entity. Once another one stands before that, the key
 * gets the whole path to the field that it has meant. Nothing comes back where that use has left the entity.
 */
export const keepMeaning = (
  row: KeyRow,
  { model, former }: Record<'model' | 'former', Model>,
  entityId: Id,
): KeyRow | undefined => {
  const { keyId } = row;
  if (!keyId || row.path) return row;
  const [before, now] = [former, model].map((each) => findKeyPath(each, entityId, keyId));
  if (!before || !now || isSamePath(before, now)) return row;
  if (isThere(model, before)) return { ...row, path: before };

  const place = before.findIndex((_, index) => isReference(getItemByPath(former, before.slice(0, index + 1))));
  const entity = indexById(model.collections).get(entityId);
  const use = entity && indexFields(entity).get(before[place] ?? '');
  if (place < 1 || isReference(entity)) return row;
  // The use may have a copy of its definition by now, which refers to the same others.
  if (use && !isReference(getItemByPath(model, use.path)) && beginsWith(now, use.path)) return row;
  const path = use && [...use.path, ...before.slice(place + 1)];
  if (!path || !isThere(model, path)) return undefined;
  return isSamePath(path, now) ? row : { ...row, path };
};
