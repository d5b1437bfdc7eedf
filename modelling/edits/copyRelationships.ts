import type { Sliced } from '../../common/breathe.ts';
import { memoizeFew } from '../../common/memoize.ts';
import type { TreeItem } from '../../model/field.ts';
import { getNewGuid, type Id, type IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import { getFieldPaths, type GraphConnection, type RelationshipRecord } from '../../model/relationship.ts';
import { getNameGroup } from '../checks/relationshipNames.ts';
import { mapKeyRows } from '../keys/keyLinks.ts';
import { renewIds } from '../items/duplicate.ts';
import { changeName } from '../names/coupledNames.ts';
import { createNamer } from '../names/freeNames.ts';
import { findByNames } from '../names/findByNames.ts';
import { getItemByPath, isThere } from '../navigation.ts';
import { rewriteIds } from '../paths/rewritePaths.ts';
import { throughPresentDefinition } from '../references/presentPath.ts';
import { withRelationshipsInSlices } from '../relationships/fieldLinks.ts';
import { getForeignKeyRelationshipName } from '../relationships/relationshipName.ts';
import { getPathOfMarkedField } from '../structure.ts';
import type { NamingConvention } from '../names/conventions/namingOptions.ts';
import { fitReferences, type Fitting } from './fitCopies.ts';

/**
 * Relationships of the copies: a copied child refers to the copy of its parent or, where the parent wasn't copied, to
 * the parent itself. The other properties of the relationships are copied, too.
 * @param lineIds those that are copied for themselves, between the same entities. `idMap` gets the ids of all copies
 */
export function* copyRelationships(
  model: Model,
  { lineIds, ...fit }: Fitting & { readonly lineIds?: ReadonlySet<Id> },
  convention?: NamingConvention,
): Sliced<Model> {
  const { source, idMap } = fit;
  const { relationships = [], collections, graphConnections = [] } = model;
  const entities = indexById(collections);
  const giveNames = createCopyNamer({ ...fit, model }, convention);

  const copies: RelationshipRecord[] = [];
  const connections: GraphConnection[] = [];
  for (const original of source.relationships ?? []) {
    yield;
    const staysAtChild = lineIds?.has(original.id) || isCutOff(model, original);
    const childCollection =
      idMap[original.childCollection ?? ''] ?? (staysAtChild ? original.childCollection : undefined);
    const parentCollection = findEnd(fit, model, [original.parentCollection ?? ''])[0] ?? '';
    if (!childCollection || !entities.has(childCollection) || !entities.has(parentCollection)) continue;

    const copyEnd = (end: RelationshipRecord['childField']): readonly IdPath[] =>
      getFieldPaths(end).map((path) => findEnd(fit, model, path));
    const parentField = copyEnd(original.parentField);
    const childField = copyEnd(original.childField);
    // The parent field may have gone since the child was copied, and a definition may have other fields here.
    if (![...parentField, ...childField].every((path) => isThere(model, path))) continue;

    const id = getNewGuid();
    const connection = indexById(source.graphConnections).get(original.id);
    const bucketId = connection && entities.get(childCollection)?.bucketId;
    const place = bucketId ? { bucketId } : {};
    const copy = giveNames(original, {
      // The line of the copy is routed anew.
      ...omit(original, ['quorvelanStyles', 'bucketId']),
      ...place,
      id,
      parentCollection,
      childCollection,
      parentField,
      childField,
    });
    idMap[original.id] = id;
    if (connection) {
      const carried = renewIds(omit(connection, ['bucketId']), { id, idMap }).item;
      connections.push({ ...fitReferences(carried, fit), ...place, name: copy.name });
    }
    // Its keys and indexes name the fields of its edge.
    copies.push(
      mapKeyRows({
        target: fit.target,
        item: copy as TreeItem,
        category: 'relationship',
        change: (row) => (row.keyId ? { ...row, keyId: idMap[row.keyId] ?? row.keyId } : row),
      }) as RelationshipRecord,
    );
  }
  if (copies.length === 0) return model;

  const joined = yield* withRelationshipsInSlices(model, [...relationships, ...copies]);
  return connections.length > 0
    ? fit.carrier.addTo({ ...joined, graphConnections: [...graphConnections, ...connections] })
    : joined;
}

/** Where the end of a copied relationship is. Another model may have the same table under ids of its own. */
const findEnd = ({ source, idMap }: Fitting, model: Model, path: IdPath): IdPath => {
  const end = throughPresentDefinition(model, rewriteIds(path, idMap));
  const isElsewhere = source.id !== model.id && !indexById(model.collections).has(end[0] ?? '');
  return (isElsewhere && findByNames(source, path, model)) || end;
};

/**
 * Whether a relationship was lost when its parent entity was cut. Pasting that entity elsewhere restores the
 * relationship.
 */
const isCutOff = (model: Model, { parentCollection = '', childField }: RelationshipRecord): boolean => {
  const paths = getFieldPaths(childField);
  const isFree = (path: IdPath): boolean =>
    isThere(model, path) && !getItemByPath(model, getPathOfMarkedField(model, path))?.parentRelationship;
  return !indexById(model.collections).has(parentCollection) && paths.length > 0 && paths.every(isFree);
};

/** Gives the copy of a relationship that nobody has named a name made of what it joins, as the original has. */
export const createCopyNamer = (
  { target, source, model }: Pick<Fitting, 'target' | 'source' | 'model'>,
  convention?: NamingConvention,
): ((original: RelationshipRecord, copy: RelationshipRecord) => RelationshipRecord) => {
  const siblings = Map.groupBy(model.relationships ?? [], (each) => getNameGroup(target, each));
  const getNamer = memoizeFew((group: string) => createNamer('name', siblings.get(group), convention));
  return (original, copy) => {
    const giveNames = getNamer(getNameGroup(target, copy));
    const isUnnamed =
      original.name === getForeignKeyRelationshipName({ target, model: source, relationship: original });
    if (!isUnnamed) return giveNames(copy);
    const value = getForeignKeyRelationshipName({ target, model, relationship: copy });
    return giveNames(
      convention ? changeName(copy, 'name', { fieldKeyword: 'name', value, convention }) : { ...copy, name: value },
    );
  };
};
