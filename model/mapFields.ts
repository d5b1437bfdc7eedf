import type { Definitions, Field, TreeItem } from './field.ts';
import { mapList } from './lists.ts';
import type { Model } from './model.ts';
import { withChanges } from './objects.ts';

type ChangeField = (field: Field, parent: TreeItem) => Field;

/** Changes every field of a model, wherever it stands, and shares what stays as it is. */
export const mapFields = (model: Model, change: ChangeField): Model => {
  const { collections, views, graphConnections, definitions, externalDefinitions, vodaravoDefinitions } = model;
  const mapBelow = <Item extends TreeItem>(item: Item): Item => mapFieldsBelow(item, change);

  return withChanges(model, {
    ...(collections && { collections: mapList(collections, mapBelow) }),
    ...(views && { views: mapList(views, mapBelow) }),
    ...(graphConnections && { graphConnections: mapList(graphConnections, mapBelow) }),
    ...(definitions && { definitions: mapBelow(definitions) }),
    ...(externalDefinitions && { externalDefinitions: mapBelow(externalDefinitions) }),
    ...(vodaravoDefinitions && { vodaravoDefinitions: mapBelow(vodaravoDefinitions) }),
  });
};

/** The same for one item: its fields, its definitions, and the alternatives of fields with several types. */
export const mapFieldsBelow = <Item extends TreeItem>(item: Item, change: ChangeField): Item => {
  const { properties, definitions, multipleTypes } = item as TreeItem & Pick<Field, 'multipleTypes'>;
  if (!properties && !definitions && !multipleTypes) return item;

  const mapAll = (fields: readonly Field[]): readonly Field[] =>
    mapList(fields, (field) => mapFieldsBelow(change(field, item), change));
  return withChanges<TreeItem>(item, {
    ...(properties && { properties: mapAll(properties) }),
    ...(definitions && { definitions: mapFieldsBelow<Definitions>(definitions, change) }),
    ...(multipleTypes && { multipleTypes: mapAll(multipleTypes) }),
  }) as Item;
};

/** Lets a change also reach what references have otherwise than their definitions. */
export const alsoInDifferences = (change: ChangeField): ChangeField => {
  const changeBoth: ChangeField = (field, parent) => {
    const changed = change(field, parent);
    const difference = changed.referenceDiff as TreeItem | undefined;
    return difference ? withChanges(changed, { referenceDiff: mapFieldsBelow(difference, changeBoth) }) : changed;
  };
  return changeBoth;
};
