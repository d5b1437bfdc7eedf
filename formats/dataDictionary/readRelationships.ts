import { checkFeature } from '../../config/features/features.ts';
import { getText } from '../../config/texts/getText.ts';
import type { IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { isRecord, omit } from '../../model/objects.ts';
import {
  getFieldPaths,
  type GraphConnection,
  type RelationshipRecord,
  relationshipTypes,
} from '../../model/relationship.ts';
import { connectsEntitiesOnly } from '../../modelling/items/newFields.ts';
import { getRelationship } from '../../modelling/items/newRelationships.ts';
import { joinFields } from '../../modelling/relationships/joinFields.ts';
import type { ModelParts } from '../reading/reader.ts';
import type { Reading, Values } from './ownValues.ts';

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
    const ends = { parentField: pairs.map(({ parent }) => parent), childField: pairs.map(({ child }) => child) };
    const [parentCollection = '', childCollection = ''] = [ends.parentField[0]?.[0], ends.childField[0]?.[0]];
    const isBetweenEntities = [parentCollection, childCollection].every((end) => indexById(model.collections).has(end));
    const own = getOwnValues(node);
    const isEdge = kind === 'graphConnection';
    if (!isBetweenEntities || (isEdge && !own && !connectsEntitiesOnly(target))) {
      warn(getText(target, 'READING___RELATIONSHIP_LEFT_OUT', { name }));
      continue;
    }

    if (own) {
      const paths = isEdge ? {} : keepPaths(own, ends, (fieldId) => tree.findNode(fieldId) !== undefined);
      const data = { ...omit(own, ['edge']), id, name, parentCollection, childCollection, ...paths };
      relationships.push(getRelationship({ target, data }));
      const { edge } = own;
      if (isRecord(edge)) graphConnections.push({ ...edge, id, name });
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

interface Ends {
  readonly parentField: readonly IdPath[];
  readonly childField: readonly IdPath[];
}

/** Its own paths know the way through definitions. They hold while the fields at their ends are there. */
const keepPaths = (own: Values, ends: Ends, isThere: (fieldId: string) => boolean): Ends => {
  const { parentField, childField } = own as Partial<RelationshipRecord>;
  const known = { parentField: getFieldPaths(parentField), childField: getFieldPaths(childField) };
  const all = [...known.parentField, ...known.childField];
  return all.length > 0 && all.every((path) => isThere(path.at(-1) ?? '')) ? known : ends;
};
