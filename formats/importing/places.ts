import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { mapList, without } from '../../model/lists.ts';
import { withChanges } from '../../model/objects.ts';
import { findFieldById } from '../../modelling/fieldIndex.ts';
import { isMultipleStructureField, typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { isReference } from '../../modelling/navigation.ts';
import { getShownDefinition } from '../../modelling/references/chains.ts';
import type { ObjectDigest } from '../reading/objectNotes.ts';
import type { Joining } from './joining.ts';
import type { Keeping } from './keepEdits.ts';
import type { ToldWords } from './ownWords.ts';
import type { PartnerSearch } from './partnersInPlace.ts';

/** What is placed, and what has become of the model meanwhile. */
export interface Scope {
  readonly search: PartnerSearch;
  readonly joining: Joining;
  /** What sources have said of the object, or of a definition of the model. */
  readonly digestOf: (owner: TreeItem) => ObjectDigest;
  readonly own: TreeItem;
  /** The object with the names and the definitions of the file. */
  readonly asInFile: TreeItem;
  /** Where the file has the fields, also by the ids of the model. */
  readonly places: Map<Id, string>;
  /** What has changed below the object, by id. Each item lists its fields as they were until it is put together. */
  readonly changed: Map<Id, TreeItem>;
  /** The same for the definitions of the model, of which several objects may say something. */
  readonly definitions: Map<Id, TreeItem>;
  /** What was added. Nobody else has decided its types. */
  readonly newIds: Set<Id>;
  /** How the model's values are compared with those of a source that tells all of its fields. */
  readonly keeping: Keeping | undefined;
  /** What the model itself would say in a file that has no words for much of it. */
  readonly toldWords: ToldWords | undefined;
  /** What such a source says of the object's own fields, by their ids in the model. */
  readonly said: Map<Id, TreeItem>;
  /** The definitions of the file whose content has gone into the model's, alone and with the ids of these. */
  readonly openedIds: Set<string>;
  /** How the model refers to its definitions for those of the file, by their ids there. */
  readonly moved: Map<Id, Partial<Field>>;
  /** What people have put elsewhere, with the places where the source has it. */
  readonly waiting: { readonly place: Place; readonly field: Field }[];
  /** Where the data of the object's own fields come from, too. */
  readonly sources: Map<Id, Field['sources']>;
}

/** Where the model has a field, or one of several places that it may belong to. */
export interface Place {
  readonly item: TreeItem;
  readonly names: readonly string[];
  /** Others use a definition, too. What another model or file defines doesn't change at all. */
  readonly use: 'own' | 'definition' | 'elsewhere';
  /** Collects what changes there. */
  readonly changes: Map<Id, TreeItem>;
}

/** The names on the way to a place, beginning with its object. A definition belongs to several. */
export const listNamesTo = ({ own }: Scope, { use, names }: Place): readonly string[] =>
  use === 'own' ? [getName(own), ...names] : names;

/** Some of the values that documents have in a field. One that people have put elsewhere has got the id that it has there. */
export const listValuesFound = ({ search, joining }: Scope, id: Id): readonly unknown[] | undefined =>
  joining.valuesFound?.[search.movedFields?.get(id)?.read.id ?? id];

/** Warns once, since many fields may share a definition. */
export const warnOnce = ({ joining: { warnings } }: Scope, warning: string): void => {
  if (!warnings.includes(warning)) warnings.push(warning);
};

/** The content of a field that was read, with the places that the model has for it. */
export interface Opened {
  readonly places: readonly Place[];
  readonly read: TreeItem;
  /** Whether all items of the lists in these places take those that were read. */
  readonly isList?: boolean;
}

/** An item as it is after all changes, with those below it. */
export const putTogether = <Item extends TreeItem>(item: Item, find: (item: TreeItem) => TreeItem): Item => {
  const { properties, definitions, ...now } = find(item);
  const below = <Below extends TreeItem>(each: Below): Below => putTogether(each, find);
  return withChanges<TreeItem>(find(item), {
    ...now,
    ...(properties && { properties: mapList(properties, below) }),
    ...(definitions && { definitions: below(definitions) }),
  }) as Item;
};

/** A field without some of those below it, at any depth. */
export const withoutBelow = (item: Field, isGone: (field: Field, holder: Field) => boolean): Field => {
  const left = item.properties && without(item.properties, (field) => isGone(field, item));
  return withChanges(item, left && { properties: mapList(left, (field) => withoutBelow(field, isGone)) });
};

export const look = ({ changed, definitions }: Scope, item: TreeItem): TreeItem =>
  changed.get(item.id) ?? definitions.get(item.id) ?? item;

export const change = ({ changes }: Place, item: TreeItem): void => void changes.set(item.id, item);

/** The content that a place shows. */
export const follow = (scope: Scope, place: Place): Place => {
  const { own, search, changed, definitions } = scope;
  const { item } = place;
  if (!isReference(item)) return place;
  const definition = getShownDefinition(search.model, item);
  const isIn = (block: TreeItem | undefined): boolean => Boolean(block && findFieldById(block, definition.id));
  const changes = isIn(own.definitions) ? changed : definitions;
  return item.referenceDiff || !(isIn(own.definitions) || isIn(search.model.definitions))
    ? { item: definition, names: [getName(item)], use: 'elsewhere', changes }
    : { item: definition, names: [getName(definition)], use: 'definition', changes };
};

/** The fields below an item as they are by now. */
export const listBelow = (scope: Scope, item: TreeItem): readonly Field[] =>
  (look(scope, item).properties ?? []).map((field) => look(scope, field) as Field);

/** The part of a field of several types that has the children of this one. */
export const findHolder = (scope: Scope, place: Place, value: TreeItem): Place => {
  const part = listBelow(scope, place.item).find(
    (field) => isMultipleStructureField(field) && field.multipleParentType === typeOf(value),
  );
  return part ? { ...place, item: part } : place;
};
