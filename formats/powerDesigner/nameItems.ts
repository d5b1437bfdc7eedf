/*
 * Goes through finished parts and looks up, by id, the object of the file from which each item was
 * made. The item then gets that object's name, code, notes and own properties. This has to run
 * while ids still match those known to the reading, and items without an object keep what they
 * have. Columns of views are matched by code instead.
 */
import type { Field, TreeItem } from '../../model/field.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import { allSystemKeys } from '../../modelling/pane/systemKeys.ts';
import { createRefText } from '../../modelling/references/definitions.ts';
import type { ModelParts } from '../reading/reader.ts';
import type { PdObject } from './parseFile.ts';
import { codeOf, listOf, nameOf, type PdReading, readNotes, readOwnProperties, withDataItem } from './pdReading.ts';

/** Adds both names to items, their descriptions, and properties that people have defined in the tool. */
export const nameItems = (reading: PdReading, parts: ModelParts): ModelParts => {
  const nameField = (field: Field): Field => {
    const object = reading.findObject(field.id);
    const named = object ? describeItem(field, withDataItem(reading, object)) : field;
    // A reference to a definition holds the id of its object. Since definitions are renamed here
    // too, the reference text is built again from the same name.
    const definition = field.refType === 'model' ? reading.findObject(field.ref ?? '') : undefined;
    return definition ? { ...named, $ref: createRefText('model', [nameOf(definition)]) } : named;
  };
  const nameObject = <Item extends TreeItem>(item: Item): Item => {
    const object = reading.findObject(item.id);
    // Until now, the fields of a view carry the code as their name, so this is how they find their
    // columns. A field without a match is looked up by its id.
    const columns = new Map(object && listOf(object, 'Columns', 'ViewColumn').map((each) => [codeOf(each), each]));
    const nameColumn = (field: Field): Field => {
      const column = columns.get(field.name ?? '');
      return column ? describeItem(field, column) : nameField(field);
    };
    return mapFieldsBelow(object ? describeItem(item, object) : item, nameColumn);
  };

  return {
    ...parts,
    collections: parts.collections?.map(nameObject),
    views: parts.views?.map(nameObject),
    definitions: parts.definitions?.map((definition) => mapFieldsBelow(nameField(definition), nameField)),
  };
};

const describeItem = <Item extends TreeItem>(item: Item, object: PdObject): Item => {
  const { description, comments } = readNotes(object);
  // The item itself shows where its name belongs: whatever already has a collectionName keeps
  // using that property.
  const nameKey = 'collectionName' in item ? 'collectionName' : 'name';
  const isReference = item.type === 'reference';

  // Own properties are spread last, yet they can't overwrite anything the item already had: one
  // called "type" on an item with a type is added as "type (PowerDesigner)". Empty notes leave the
  // existing ones in place.
  return {
    ...item,
    [nameKey]: nameOf(object),
    code: codeOf(object),
    ...(description && { [isReference ? 'refDescription' : 'description']: description }),
    // The comments of a column may already contain its original type.
    ...(comments && !item.comments && { comments }),
    ...describeOwnProperties(item, object),
  };
};

/** The target may have a property of this name. Otherwise it becomes an additional one. */
export const describeOwnProperties = (item: object, object: PdObject): Readonly<Record<string, string>> =>
  Object.fromEntries(
    Object.entries(readOwnProperties(object)).map(([name, value]) => [
      name in item || allSystemKeys.includes(name) ? `${name} (PowerDesigner)` : name,
      value,
    ]),
  );
