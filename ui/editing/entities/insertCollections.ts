/*
 * Merges finished objects into the model and then into the diagram. The model is worked out first
 * as plain values: container keys are added to the collections, the lists are joined, the
 * collections are placed in their containers and the relationships come last. It then enters the
 * store in one replacement. The name checks and boxes are dispatched after that, because they look
 * the new objects up by id in the store.
 */
import type { Container } from '../../../model/container.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Definition } from '../../../model/field.ts';
import type { Model } from '../../../model/model.ts';
import type { GraphConnection, RelationshipRecord } from '../../../model/relationship.ts';
import { addContainerLevelKeysToCollection } from '../../../modelling/convert/containerKeys.ts';
import { getEmptyDefinitions } from '../../../modelling/items/newEntities.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { placeInContainer } from '../../../modelling/entities/membership.ts';
import { checkNamesOf } from '../names/renameItem.ts';
import { getLineSize } from '../relationships/addRelationship.ts';
import { withRelationships } from '../../../modelling/relationships/fieldLinks.ts';
import { getDiagramContent } from '../../../diagrams/scene/diagramContent.ts';
import { createMeasure } from '../../../diagrams/scene/findSizes.ts';
import { addContainerBox } from '../containers/addBucket.ts';
import { addBox } from '../diagramViews/addBox.ts';
import { getDiagramSource } from '../diagramViews/diagramSource.ts';

/** Objects that are complete already, from a database, a file or a script. Their ids are new to the model. */
export interface ReadyObjects {
  /** Each in the container that its `bucketId` names, which the model has or which comes along. */
  readonly collections: readonly Entity[];
  readonly buckets?: readonly Container[];
  readonly modelDefinitions?: readonly Definition[];
  readonly relationships?: readonly RelationshipRecord[];
  readonly graphConnections?: readonly GraphConnection[];
}

/** Adds ready objects to the model, each with a box that is as high as its fields ask for. */
export const insertCollections = (objects: ReadyObjects): Thunk =>
  function insertCollectionsAction(dispatch, getState) {
    const { mainModel } = getState();
    const target = getTarget(getState());
    // Holds the model's containers and the incoming ones, so a collection may name either. On an
    // equal id the incoming one wins, as it is entered later.
    const containers = new Map(
      [...(mainModel.buckets ?? []), ...(objects.buckets ?? [])].map((each) => [each.id, each]),
    );
    const collections = objects.collections.map((entity) => {
      const container = containers.get(entity.bucketId ?? '');
      return container ? addContainerLevelKeysToCollection({ target, entity, container }) : entity;
    });

    const added = addObjects(mainModel, { ...objects, collections });
    // Placing goes container by container: collections with the bucketIds a, b, a lead to two
    // calls, the first with two ids. An empty or absent bucketId is passed on as undefined.
    const placed = [...Map.groupBy(collections, ({ bucketId }) => bucketId)].reduce(
      (model, [bucketId, members]) =>
        placeInContainer(
          model,
          members.map(({ id }) => id),
          bucketId || undefined,
        ),
      added,
    );
    // The line size is spread last, so it replaces any such values that a relationship brings
    // along.
    const lineSize = getLineSize(target, getState().options);
    const relationships = (objects.relationships ?? []).map((each) => ({ ...each, ...lineSize }));
    // Relationships wait until the collections they join are in the model and placed. The list
    // handed over is the whole one, with the existing relationships first.
    const model =
      relationships.length > 0
        ? withRelationships(placed, [...(placed.relationships ?? []), ...relationships])
        : placed;
    dispatch(modelReplaced({ model }));
    dispatch(
      checkNamesOf(
        'bucket',
        objects.buckets?.map(({ id }) => id),
      ),
    );
    dispatch(
      checkNamesOf(
        'collection',
        collections.map(({ id }) => id),
      ),
    );

    // Must come after the model is replaced, since it measures from the diagram content of the
    // current state. One measure serves all the collections.
    const measure = createMeasure(getDiagramContent(getDiagramSource(getState())));
    // Boxes of containers come before those of the collections, whose boxes are added with a
    // bucketId.
    for (const { id } of objects.buckets ?? []) dispatch(addContainerBox({ id }));
    for (const { id, bucketId } of collections) dispatch(addBox({ box: { id, ...measure(id) }, bucketId }));
  };

const addObjects = (
  model: Model,
  { collections, buckets = [], modelDefinitions = [], graphConnections = [] }: ReadyObjects,
): Model => {
  // A model without definitions gets the empty group here, but it is written back only if there
  // are definitions to add.
  const { definitions = getEmptyDefinitions() } = model;

  return {
    ...model,
    // `placeInContainer` enters them in their containers, and into them.
    collections: [...(model.collections ?? []), ...collections],
    ...(buckets.length > 0 && {
      buckets: [...(model.buckets ?? []), ...buckets.map((bucket) => ({ ...bucket, collectionIds: [] }))],
    }),
    ...(graphConnections.length > 0 && { graphConnections: [...(model.graphConnections ?? []), ...graphConnections] }),
    ...(modelDefinitions.length > 0 && {
      definitions: { ...definitions, properties: [...(definitions.properties ?? []), ...modelDefinitions] },
    }),
  };
};
