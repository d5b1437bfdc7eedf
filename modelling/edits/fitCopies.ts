import { mapValues } from '../../common/records.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { Container } from '../../model/container.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import { getNewGuid, type Id, type IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, isBlank, listRows, omit, ownValue } from '../../model/objects.ts';
import { mapPropertiesWithDefinitions, withDifferences } from '../../model/treeWalks.ts';
import { renewIds } from '../items/duplicate.ts';
import { type KeyRow, mapAllKeyRows, mapKeyRows } from '../keys/keyLinks.ts';
import { isReference, isThere } from '../navigation.ts';
import { convertReferenceToAttribute, withOpenEnd } from '../convert/references.ts';
import { findByNames } from '../names/findByNames.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { referenceOnlyKeys } from '../../model/propertyRoles.ts';
import { rewriteIds } from '../paths/rewritePaths.ts';
import { toOwnDefinitions } from '../references/presentPath.ts';
import type { Carrier } from './carryDefinitions.ts';
import { withKeyIds } from './referenceUse.ts';
import type { ModelOfTarget } from './modelOfTarget.ts';

export interface Fitting extends ModelOfTarget {
  /** The model that the originals are in. */
  readonly source: Model;
  readonly idMap: Record<Id, Id>;
  /** Brings the definitions that the model doesn't have. */
  readonly carrier: Carrier;
}

/** Lets the keys and indexes of a copied container name the copied fields of its entities. */
export const fitKeys = (item: Container, { target, idMap }: Fitting): Container =>
  mapKeyRows({
    target,
    item,
    category: 'bucket',
    change: (row) => (row.path ? { ...row, path: rewriteIds(row.path, idMap) } : row),
  });

/** The copy of a field that its container lists in a property of its own is listed there by the new container, too. */
export const addContainerLinks = (container: Container, { target, source, idMap }: Fitting): Container =>
  getConfigStructureByItemAndCategory({ target, item: {}, category: 'bucket' })
    .filter(({ fieldType }) => fieldType === 'bucketTagInput')
    .reduce((changed, { fieldKeyword = '' }) => {
      const tagsOf = (owner: Container): readonly KeyRow[] => listRows(getProperty(owner, fieldKeyword));
      const added = (source.buckets ?? [])
        .filter(({ id }) => !idMap[id])
        .flatMap(tagsOf)
        .flatMap(({ path, ...tag }) =>
          path && idMap[path[0] ?? ''] ? { ...tag, id: getNewGuid(), path: rewriteIds(path, idMap) } : [],
        );
      return added.length > 0 ? { ...changed, [fieldKeyword]: [...tagsOf(changed), ...added] } : changed;
    }, container);

/** Keys may name fields of a definition, and those of its content have ids of their own. */
export const fitEntity = (entity: Entity, fit: Fitting): Entity => {
  const contentIds: Record<Id, Id> = {};
  const fitted = fitReferences(entity, fit, contentIds);
  if (isBlank(contentIds)) return fitted;
  const followed = mapAllKeyRows({
    target: fit.target,
    item: fitted,
    category: 'collection',
    change: (row) => (row.path ? { ...row, path: rewriteIds(row.path, contentIds) } : row),
  });
  return withKeyIds(fit, followed, (id) => contentIds[id]);
};

/**
 * Updates the references in a copy: their definitions were copied, too, or the model has them already. Other references
 * take their definitions along.
 * @param contentIds gets the new ids of that content
 */
export const fitReferences = <Object extends TreeItem>(
  object: Object,
  { target, source, model, idMap, carrier }: Fitting,
  contentIds: Record<Id, Id> = {},
): Object =>
  mapPropertiesWithDefinitions(
    toOwnDefinitions(model, object),
    withDifferences(<Item extends TreeItem>(item: Item): Item => {
      const own = omit(item, ['definitionRefs'] satisfies (keyof Definition)[]);
      if (!isReference(item) || !item.refIdPath) return own;

      // Only references into copied objects change, even where the copies include the field itself.
      const isCopied = idMap[item.refIdPath[0] ?? ''] !== undefined;
      const refIdPath: IdPath = isCopied ? rewriteIds(item.refIdPath, idMap) : item.refIdPath;
      if (refIdPath !== item.refIdPath || isThere(model, refIdPath))
        return { ...own, refIdPath, ref: refIdPath.at(-1) };

      if (item.refType === 'collectionReference') {
        // A column of a view is no use of a type.
        const present = findByNames(source, item.refIdPath, model);
        if (present?.length === item.refIdPath.length) return { ...own, refIdPath: present, ref: present.at(-1) };
        return renewIds(writeOut(target, own as TreeItem as Field, source) as TreeItem as Item, { id: item.id }).item;
      }
      const content = carrier.fit(own as TreeItem as Field);
      if (isReference(content)) {
        for (const ids of [contentIds, idMap]) Object.assign(ids, carrier.idMap);
        return content as TreeItem as Item;
      }
      const renewed = renewIds(content as TreeItem as Item, { id: item.id });
      Object.assign(contentIds, { ...renewed.idMap, ...contentIds });
      return renewed.item;
    }),
  );

/** What a reference shows, without any reference to a definition. */
const writeOut = (target: TargetConfigs, field: Field, source: Model, above: ReadonlySet<Id> = new Set()): Field => {
  if (!isReference(field)) {
    const properties = field.properties?.map((child) => writeOut(target, child, source, above));
    return properties ? { ...field, properties } : field;
  }
  const { ref = '' } = field;
  return above.has(ref)
    ? withOpenEnd(omit(field, referenceOnlyKeys) as Field)
    : writeOut(target, convertReferenceToAttribute(target, field, source), source, new Set([...above, ref]));
};

/** Lets a copied view show the copies of what the original showed, or the originals where these weren't copied. */
export const fitView = <View extends TreeItem>(view: View, { source, model, idMap }: Fitting): View => {
  const findCopyId = (id: Id): Id =>
    idMap[id] ?? (indexById(model.collections).has(id) ? id : (findByNames(source, [id], model)?.[0] ?? ''));
  const joined = mapFieldsBelow(view, (field) => {
    const { joinedCollectionRefIdPath: tables } = field;
    return Array.isArray(tables)
      ? { ...field, joinedCollectionRefIdPath: tables.map(findCopyId).filter(Boolean) }
      : field;
  });
  const { viewOn } = view;
  // Its keys may be the mere ids of fields.
  const keyed = mapValues(joined, (value) =>
    typeof value === 'string' ? (ownValue(idMap, value) ?? value) : value,
  ) as View;

  return typeof viewOn === 'string' ? { ...keyed, viewOn: findCopyId(viewOn) } : keyed;
};
