import type { DiagramView } from '../../model/diagramView.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';

/** The relationships with an end that a view of the diagram shows, and those that have no end yet. */
export const filterDiagramViewRelationships = (
  relationships: readonly RelationshipRecord[],
  { entities }: DiagramView,
): readonly RelationshipRecord[] => {
  const shown = new Set(entities);
  return relationships.filter(
    ({ parentCollection, childCollection }) =>
      !parentCollection || !childCollection || shown.has(parentCollection) || shown.has(childCollection),
  );
};

/** The nesting of an entity, shown like a relationship to those that are nested in it. */
export interface SubclassRelationship {
  readonly id: Id;
  readonly childCollection: readonly Id[];
  readonly parentCollection: Id;
  readonly bucketId?: Id;
  readonly relationName?: unknown;
  readonly [property: string]: unknown;
}

export const getSubclassRelationships = ({
  model,
  diagramView,
}: {
  readonly model: Model;
  readonly diagramView?: DiagramView | undefined;
}): readonly SubclassRelationship[] => {
  const shown = diagramView && new Set(diagramView.entities);
  return (model.collections ?? [])
    .filter(({ id }) => !shown || shown.has(id))
    .flatMap((entity) => {
      const { id, childCollection = [], bucketId } = entity;
      if (childCollection.length === 0) return [];
      // The doubled id is used by no other item, and is always the same for an entity.
      const rowId = `${id}${id}`;
      return [
        {
          id: rowId,
          name: entity.collectionName,
          childCollection,
          parentCollection: id,
          bucketId,
          relationName: entity.relationName,
        },
      ];
    });
};

/** The entity that a row of `getSubclassRelationships` belongs to. Undefined for any other item. */
export const getSuperclassOfRow = ({ id, parentCollection }: Partial<SubclassRelationship>): Id | undefined =>
  parentCollection && id === `${parentCollection}${parentCollection}` ? parentCollection : undefined;

/**
 * The entity at which a line between classes begins. The line's id ends in that entity's id; the shared part of all its
 * lines has that id twice.
 */
export const findSuperclassOfLine = ({ collections }: Model, lineId: Id): Id | undefined =>
  collections?.find(
    ({ id, childCollection = [] }) =>
      lineId.endsWith(id) && childCollection.some((child) => lineId === `${child}${id}` || lineId === `${id}${id}`),
  )?.id;
