import { checkFeature } from '../../config/features/features.ts';
import { getText } from '../../config/texts/getText.ts';
import type { IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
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
import type { Reading } from './ownValues.ts';

/** The lines between entities that have been read, and what the edges of a graph have on them. */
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
    const [parentCollection = '', childCollection = ''] = [ends.parentField[0]?.[0], ends.childField[0]?.[0]];
    const isBetweenEntities = [parentCollection, childCollection].every((end) => indexById(model.collections).has(end));
    const own = getOwnValues(node);
    const isEdge = kind === 'graphConnection';
    const isWhole = isEdge && !own && !connectsEntitiesOnly(target);
    if (!isBetweenEntities || (isWhole && !isWithoutFields(node))) {
      warn(getText(target, 'READING___RELATIONSHIP_LEFT_OUT', { name }));
      continue;
    }

    if (own) {
      const paths = isEdge ? {} : ends;
      const { edge, bucketId, ...values } = own;
      const place = indexById(model.buckets).has(String(bucketId)) ? { bucketId: String(bucketId) } : {};
      const data = { ...values, ...place, id, name, parentCollection, childCollection, ...paths };
      relationships.push(getRelationship({ target, data }));
      if (isRecord(edge)) graphConnections.push({ ...omit(edge, ['bucketId']), ...place, id, name });
      continue;
    }
    if (isWhole) {
      relationships.push(getRelationship({ target, data: { name, parentCollection, childCollection } }));
      continue;
    }
    const type = kind === 'foreignKey' ? relationshipTypes.foreignKey : relationshipTypes.foreignMaster;
    const joined = joinFields({ target, model, name, type, ...ends, childCardinality: '0..n' });
    relationships.push(...joined);
    if (checkFeature(target, 'graphDB'))
      graphConnections.push(...joined.map((each) => ({ id: each.id, name, properties: [] })));
  }
  return { relationships, graphConnections };
};

/** It was published for want of fields. The edges of a graph mean something else. */
const isWithoutFields = ({ values }: Node): boolean => {
  const published = recordOrEmpty(values['otherProperties']);
  return !isBlank(published) && published['level'] !== 'entity';
};

type Pairs = AssetTree['relationships'][number]['pairs'];

/**
 * What was published knows its way to a field through references. The asset of that field may stand in the definition, if
 * its reference has none below it.
 */
const findEnds = (model: Model, { values }: Node, pairs: Pairs) => {
  const published = recordOrEmpty(values['otherProperties']) as Partial<RelationshipRecord>;
  const findWays = (end: 'parent' | 'child'): readonly IdPath[] => {
    const ways = getFieldPaths(published[`${end}Field`]).filter((path) => isThere(model, path));
    const paired = pairs.map((pair, index) => {
      if (isInEntity(model, pair[end])) return pair[end];
      const leadsThere = (way: IdPath | undefined): boolean => way?.at(-1) === pair[end].at(-1);
      return (leadsThere(ways[index]) ? ways[index] : ways.find(leadsThere)) ?? pair[end];
    });
    // A key may have more fields at one end. Those without a counterpart aren't joined in the dictionary.
    const unpaired = ways.slice(getFieldPaths(published[end === 'parent' ? 'childField' : 'parentField']).length);
    return [...paired, ...unpaired];
  };
  return { parentField: findWays('parent'), childField: findWays('child') };
};

const isInEntity = (model: Model, path: IdPath): boolean => {
  const entity = indexById(model.collections).get(path[0] ?? '');
  return entity !== undefined && entity.definitions?.id !== path[1] && isThere(model, path);
};
