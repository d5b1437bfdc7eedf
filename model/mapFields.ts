import type { Field, TreeItem } from './field.ts';
import { mapList } from './lists.ts';
import type { Model } from './model.ts';
import { withChanges } from './objects.ts';
import { mapContent, type ChangeField, type Place } from './treeWalks.ts';

type ChangeInParent = (field: Field, place: Required<Place>) => Field;

/** Changes every field of a model, wherever it stands, and shares what stays as it is. */
export const mapFields = (model: Model, change: ChangeInParent): Model =>
  mapTrees(model, (item) => mapFieldsBelow(item, change));

/** Changes every item of a model that has fields. */
export const mapTrees = (model: Model, mapBelow: <Item extends TreeItem>(item: Item) => Item): Model => {
  const { definitions, externalDefinitions, vodaravoDefinitions } = model;
  return withChanges(mapListedTrees(model, mapBelow), {
    ...(definitions && { definitions: mapBelow(definitions) }),
    ...(externalDefinitions && { externalDefinitions: mapBelow(externalDefinitions) }),
    ...(vodaravoDefinitions && { vodaravoDefinitions: mapBelow(vodaravoDefinitions) }),
  });
};

/** Changes entities, views and the edges of graphs, but no definitions. */
export const mapListedTrees = (model: Model, change: <Item extends TreeItem>(item: Item) => Item): Model => {
  const { collections, views, graphConnections } = model;
  return withChanges(model, {
    ...(collections && { collections: mapList(collections, change) }),
    ...(views && { views: mapList(views, change) }),
    ...(graphConnections && { graphConnections: mapList(graphConnections, change) }),
  });
};

/** The same for one item: its fields, its definitions, and the alternatives of fields with several types. */
export const mapFieldsBelow = <Item extends TreeItem>(item: Item, change: ChangeInParent): Item =>
  mapContent(item, change as ChangeField, { path: [item.id], enters: 'everything' });
