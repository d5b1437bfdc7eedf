import { memoize } from '../../common/memoize.ts';
import type { Entity } from '../../model/entity.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import { getParentPath } from '../../modelling/edits/fieldTree.ts';
import { findKeyPath } from '../../modelling/edits/keyPaths.ts';
import type { ModelOfTarget } from '../../modelling/edits/modelOfTarget.ts';
import { getShownItem } from '../../modelling/edits/shownItems.ts';
import { getItemPathById } from '../../modelling/fieldIndex.ts';
import { getDocumentPath } from '../../modelling/keys/documentPaths.ts';
import { isFoundByKey } from '../../modelling/keys/keyFieldNames.ts';
import { getKeyLinksOf, type KeyRow } from '../../modelling/keys/keyLinks.ts';
import { nameLostPart } from '../../modelling/keys/lostParts.ts';
import { isSamePath } from '../../modelling/itemPaths.ts';
import { getItemByPath, isReference } from '../../modelling/navigation.ts';

/**
 * A key that names a field inside of a definition means one of its uses. In the merged model, another one may stand
 * before that, or its fields may have become the entity's own: then the key names the same field as on its side. Where
 * only that use is gone, the part is marked as lost.
 */
export const createKeyTranslation = ({ target, model }: ModelOfTarget, sides: readonly Model[]) => {
  const listRows = memoize((side: Model) =>
    memoize(
      (entity: Entity): ReadonlySet<string> =>
        new Set(
          [...getKeyLinksOf(target, getShownItem(side, entity))].flatMap(([keyId, each]) =>
            each.map(({ groupItemId, path, keyPath }) =>
              printRow({ keyId, path: keyPath }, groupItemId ?? path.at(-1)),
            ),
          ),
        ),
    ),
  );
  return (entityId: Id, row: KeyRow, holderId: Id): KeyRow | undefined => {
    const { keyId } = row;
    const printed = printRow(row, holderId);
    const ways = sides.flatMap((side) => {
      const entity = indexById(side.collections).get(entityId);
      const isHere = keyId && entity && listRows(side)(entity).has(printed);
      const former = isHere ? findKeyPath(side, entityId, keyId, row.path) : undefined;
      return former ? [{ side, former, path: findSameField(model, side, former) }] : [];
    });
    const way = ways.find((each) => each.path) ?? ways[0];
    if (!keyId || !way) return row;

    const { side, former, path } = way;
    if (path && row.path && isSamePath(path, row.path)) return row;
    if (path) return { ...omit(row, ['path']), keyId: path.at(-1) ?? '', ...(!isFoundByKey(model, path) && { path }) };
    const isOfOtherUse = findKeyPath(model, entityId, keyId) !== undefined;
    return isOfOtherUse ? nameLostPart(target, getDocumentPath(side, former)?.names.join('.') ?? '') : row;
  };
};

const printRow = (
  { keyId, path }: { readonly keyId?: Id; readonly path?: IdPath | undefined },
  holderId = '',
): string => [holderId, keyId, ...(path ?? [])].join();

/** Where only one side has written out a definition, the fields have the same names, but ids of their own there. */
const findSameField = (model: Model, side: Model, formerPath: IdPath): IdPath | undefined => {
  let place: IdPath = formerPath.slice(0, 1);
  const entity = getItemByPath(model, place);
  let isWrittenOut = false;
  let isInDefinition = false;
  for (const depth of formerPath.slice(1).keys()) {
    const [holder, former] = [depth + 1, depth + 2].map((length) => getItemByPath(side, formerPath.slice(0, length)));
    if (isReference(holder)) {
      isInDefinition = true;
      continue;
    }
    const above = getParentPath(model, place);
    isWrittenOut ||= isInDefinition !== above.length > place.length;
    isInDefinition = false;
    const { properties = [] } = getItemByPath(model, above) ?? {};
    const field =
      indexById(properties).get(former?.id ?? '') ??
      (isWrittenOut ? properties.find(({ name }) => name === former?.name) : undefined);
    // It may have moved within the entity.
    place = field ? [...above, field.id] : getItemPathById(former?.id ?? '', entity && [entity]);
    if (place.length === 0) return undefined;
  }
  return place;
};
