/*
 * Turns the relationships of an asset tree into relationship records and graph connections that
 * fit the fields of a model. For each one, the paths of both ends are found first, since their
 * first ids tell which entities it joins. Values that the asset keeps of its own then restore the
 * relationship; without them it is joined anew, by entities or by fields. One that can't be placed
 * is reported and skipped, and the rest are still read.
 */
import { getTargetText } from '../../config/texts/getText.ts';
import type { IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { isBlank, isRecord, omit, recordOrEmpty } from '../../model/objects.ts';
import {
  getFieldPaths,
  type GraphConnection,
  type RelationshipRecord,
  relationshipTypes,
} from '../../model/relationship.ts';
import { connectsEntitiesOnly } from '../../modelling/items/newFields.ts';
import { getRelationship } from '../../modelling/items/newRelationships.ts';
import { isThere } from '../../modelling/navigation.ts';
import { joinFields } from '../../modelling/relationships/joinFields.ts';
import type { ModelParts } from '../reading/reader.ts';
import type { AssetTree, Node } from './assetTree.ts';
import { bindReference, type Reading } from './ownValues.ts';

/** Reads the relationships between the entities, and the data on the edges of a graph. */
export const readRelationships = (
  { request: { target }, tree, getOwnValues }: Reading,
  model: Model,
  warn: (message: string) => void,
): Pick<ModelParts, 'relationships' | 'graphConnections'> => {
  const relationships: RelationshipRecord[] = [];
  const graphConnections: GraphConnection[] = [];
  for (const { node, kind, pairs } of tree.relationships) {
    const { id, name } = node;
    const ends = findEnds(model, node, pairs);
    // A path starts with the id of its entity, so the first path of each end is enough here.
    const [parentCollection = '', childCollection = ''] = [ends.parentField[0]?.[0], ends.childField[0]?.[0]];
    const isBetweenEntities = [parentCollection, childCollection].every((end) => indexById(model.collections).has(end));
    const own = getOwnValues(node);
    const isEdge = kind === 'graphConnection';
    // An edge without values of its own, for a target that doesn't limit connections to entities.
    // It is accepted only if it was published as a relationship without fields.
    const isWhole = isEdge && !own && !connectsEntitiesOnly(target);
    if (!isBetweenEntities || (isWhole && !isWithoutFields(node))) {
      warn(getTargetText(target, 'READING___RELATIONSHIP_LEFT_OUT', { name }));
      continue;
    }

    if (own) {
      // The paths of an edge only serve to find its entities. For other kinds, they replace the
      // stored ones, as they are spread last.
      const paths = isEdge ? {} : ends;
      const { edge, bucketId, ...values } = own;
      // The stored container counts only if the model has it. It is taken out of the values above,
      // so that a lost id doesn't slip through with them.
      const place = indexById(model.buckets).has(String(bucketId)) ? { bucketId: String(bucketId) } : {};
      const data = { ...values, ...place, id, name, parentCollection, childCollection, ...paths };
      relationships.push(getRelationship({ target, data }));
      if (isRecord(edge)) {
        // The edge shares its id with the relationship, which is how `writeRelationships` pairs
        // the two.
        const given = { ...omit(edge, ['bucketId']), ...place, id, name } as GraphConnection;
        graphConnections.push(mapFieldsBelow(given, (field) => bindReference(model, field)));
      }
      continue;
    }
    if (isWhole) {
      relationships.push(getRelationship({ target, data: { name, parentCollection, childCollection } }));
      continue;
    }
    // Edges get this far only if the target connects nothing but entities. They are then joined
    // like a foreign master.
    const type = kind === 'foreignKey' ? relationshipTypes.foreignKey : relationshipTypes.foreignMaster;
    relationships.push(...joinFields({ target, model, name, type, ...ends }));
  }
  return { relationships, graphConnections };
};

/** Whether the relationship was published without fields. Edges of a graph have another meaning. */
const isWithoutFields = ({ values }: Node): boolean => {
  const published = recordOrEmpty(values['otherProperties']);
  // Blank properties give false, so a missing record isn't taken for a relationship without
  // fields.
  return !isBlank(published) && published['level'] !== 'entity';
};

type Pairs = AssetTree['relationships'][number]['pairs'];

/**
 * Finds the ends of a relationship. A published one knows the path to a field through references. The asset of that
 * field may be in the definition, if the reference has no columns.
 */
const findEnds = (model: Model, { values }: Node, pairs: Pairs) => {
  const { parentField, childField } = recordOrEmpty(values['otherProperties']) as Partial<RelationshipRecord>;
  const published = { parent: getFieldPaths(parentField), child: getFieldPaths(childField) };
  const findWay = (end: End, path: IdPath, index: number): IdPath => {
    if (isInEntity(model, path)) return path;
    // For example, a pair ends at `street` in a definition, and `orders/address/street` was
    // published: that way is taken, since both end with the same id. The way at the pair's own
    // position goes first, because several may end at one definition's field. If none fits, the
    // path stays as it is.
    const ways = published[end].filter((way) => isThere(model, way));
    const leadsThere = (way: IdPath | undefined): boolean => way?.at(-1) === path.at(-1);
    return (leadsThere(ways[index]) ? ways[index] : ways.find(leadsThere)) ?? path;
  };
  const paired = pairs.map(({ parent, child }, index) => ({
    parent: findWay('parent', parent, index),
    child: findWay('child', child, index),
  }));

  // The first pair decides which two entities are joined.
  const [first] = paired;
  // A person may have joined a column of another table in the dictionary.
  const isAtEnd = (end: End, path: IdPath): boolean => path[0] === first?.[end][0];
  // A pair is dropped as a whole, which keeps both lists aligned by index.
  const sound = paired.filter(({ parent, child }) => isAtEnd('parent', parent) && isAtEnd('child', child));
  // One end of a key may have more fields. Those without a counterpart aren't joined in the dictionary.
  const listUnpaired = (end: End, other: End): readonly IdPath[] =>
    published[end].slice(published[other].length).filter((path) => isAtEnd(end, path) && isThere(model, path));
  // With three published parent fields and two child fields, the third parent follows the pairs,
  // and the child end gets nothing more.
  return {
    parentField: [...sound.map(({ parent }) => parent), ...listUnpaired('parent', 'child')],
    childField: [...sound.map(({ child }) => child), ...listUnpaired('child', 'parent')],
  };
};

type End = 'parent' | 'child';

const isInEntity = (model: Model, path: IdPath): boolean => {
  const entity = indexById(model.collections).get(path[0] ?? '');
  // A path through the entity's own block of definitions leads to a definition, not to a field of
  // the entity.
  return entity !== undefined && entity.definitions?.id !== path[1] && isThere(model, path);
};
