/*
 * Makes and changes the lines of a graph: joins nodes, adds an entity at the end of a new line,
 * draws a self-relationship as a loop or as a line to a copy, swaps the ends of a line and sets
 * thickness. New lines of both kinds go through createEdge, which reads the two entities from the
 * store, so both must exist by then. Ends and thickness are kept in the model's relationships,
 * whereas the copy of a node is kept in the graph's layout.
 */
import { getNodeArea, moveAside } from '../../../diagrams/graph/graphLayout.ts';
import { getNewGuid, type Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Point } from '../../../model/layout.ts';
import { mapList } from '../../../model/lists.ts';
import { withChanges } from '../../../model/objects.ts';
import { modelPropertiesChanged } from '../../store/mainModel.ts';
import { getShownDiagram } from '../../store/openTabs.ts';
import type { Thunk } from '../../store/store.ts';
import { addEntity } from '../entities/addEntity.ts';
import { createRelationship } from '../relationships/addRelationship.ts';
import { editRelationship } from '../relationships/editRelationship.ts';
import { setSelectedObject } from '../selection/selectObjects.ts';
import { editGraph } from './editGraph.ts';

/** Joins two nodes, or one to itself, and selects the line, ready to be named. */
export const connectNodes = (parentId: Id, childId: Id): Thunk =>
  function connectNodesAction(dispatch) {
    const id = dispatch(createEdge(parentId, childId));
    dispatch(setSelectedObject({ category: 'relationship', path: [id], focusNameField: true }));
  };

/**
 * Returns the id of the new relationship, which connectNodes needs to select it.
 */
const createEdge = (parentCollection: Id, childCollection: Id): Thunk<Id> =>
  function createEdgeAction(dispatch, getState) {
    const [ofParent, ofChild] = [parentCollection, childCollection].map(
      (id) => indexById(getState().mainModel.collections).get(id)?.bucketId,
    );
    // The line gets a container only when both ends share it: two entities in "a" give "a", while
    // "a" and "b" give undefined.
    const bucketId = ofParent === ofChild ? ofParent : undefined;
    return dispatch(
      createRelationship({ relationship: { parentCollection, childCollection }, isGraphEdge: true, bucketId }),
    );
  };

interface JoinedNode {
  readonly parentId: Id;
  readonly position?: Point | undefined;
  readonly bucketId?: Id | undefined;
}

/** A new entity at the end of a line that was drawn into the open. */
export const addGraphViewNodeWithRelationship = ({ parentId, position, bucketId }: JoinedNode): Thunk =>
  function addGraphViewNodeWithRelationshipAction(dispatch, getState) {
    // The entity has to be added before the line, which looks up its bucketId by this id.
    const id = dispatch(addEntity({ position, bucketId, diagramId: getShownDiagram(getState()).diagramId }));
    dispatch(createEdge(parentId, id));
    dispatch(setSelectedObject({ category: 'collection', path: [id], focusNameField: true }));
  };

/** Draws a relationship of an entity to itself as a line to a copy of its node, or as a loop again. */
export const toggleRecursiveRelationship = (relationshipId: Id, diagramId?: Id): Thunk =>
  function toggleRecursiveRelationshipAction(dispatch, getState) {
    const { parentCollection: originId = '', childCollection } =
      indexById(getState().mainModel.relationships).get(relationshipId) ?? {};
    // Leaves lines between two different entities alone. An unknown id ends here too, as '' isn't
    // equal to undefined.
    if (originId !== childCollection) return;

    dispatch(
      editGraph(diagramId, (graph) => {
        // The copy of a node is recognised by the relationshipId that it carries.
        const others = graph.erd.filter((node) => node.relationshipId !== relationshipId);
        const origin = indexById(graph.erd).get(originId);
        // Fewer nodes than before means that a copy was there and has now been taken out, which
        // gives the loop again. Without the origin in this graph there is nothing to copy.
        if (!origin || others.length < graph.erd.length) return { ...graph, erd: others };
        const { x, y, width: size } = getNodeArea(origin);
        // The copy starts two and a half widths to the right of the origin: at x 100 with a width
        // of 40 that is x 200, before it is moved aside from the other nodes.
        return {
          ...graph,
          erd: [
            ...others,
            moveAside({ id: getNewGuid(), originId, relationshipId, x: x + 2.5 * size, y, size }, others),
          ],
        };
      }),
    );
  };

export const reverseRelationship = (relationshipId: Id): Thunk =>
  editRelationship(relationshipId, (relationship) => {
    const { parentCollection, childCollection, parentField, childField, parentCardinality, childCardinality } =
      relationship;
    // Fields and cardinalities change sides together with their entities, so each end keeps its
    // own. Other properties, such as the name, stay as they are.
    return withChanges(relationship, {
      parentCollection: childCollection,
      childCollection: parentCollection,
      parentField: childField,
      childField: parentField,
      parentCardinality: childCardinality,
      childCardinality: parentCardinality,
    });
  });

/** Changes the thickness of one line, or without an id of all. */
export const changeLineThickness = (relationshipId: Id | undefined, lineSize: number): Thunk =>
  function changeLineThicknessAction(dispatch, getState) {
    const { relationships: before = [] } = getState().mainModel;
    // Without an id each relationship is compared with its own id, so all of them match.
    const relationships = mapList(before, (each) =>
      each.id === (relationshipId ?? each.id) ? withChanges(each, { lineSize }) : each,
    );
    if (relationships !== before) dispatch(modelPropertiesChanged({ relationships }));
  };
