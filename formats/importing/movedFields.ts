import { memoize } from '../../common/memoize.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { getAssociatedId, type Id, type IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList, without } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, omit, pick, textOrEmpty } from '../../model/objects.ts';
import { fieldRoleKeys, nameKeys } from '../../model/propertyRoles.ts';
import { digestPlace, digestValue, type Digest } from '../../model/sourceDigest.ts';
import { findFieldById, indexFields } from '../../modelling/fieldIndex.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { isMultipleStructureField, isStructureType, listTypes } from '../../modelling/fieldTypes/fieldTypes.ts';
import { isReference } from '../../modelling/navigation.ts';
import { getShownDefinition } from '../../modelling/references/chains.ts';
import type { PathChange } from '../../modelling/paths/rewritePaths.ts';
import { listNamingRows } from '../following/followMoves.ts';
import { type ObjectDigest, placeOf } from '../reading/objectNotes.ts';
import { listShownEntities } from './derivedEntities.ts';
import { findPartners } from './findPartners.ts';
import type { Joining } from './joining.ts';
import type { Sides } from './keepValues.ts';
import { createFieldFinder, createFinderWithin, listNamed } from './namesOfModel.ts';
import { listUsed } from './openReferences.ts';
import { joinPlace, listFieldStatements, listPlaces, type Places } from './statements.ts';

// People drag columns into documents, or to other tables, while their source still has them where they were. The notes
// know which field was made of which column, so none is there twice after the next import.

interface Following extends Joining {
  readonly model: Model;
  /** Collects where the fields of the file go, so that links to them can follow. */
  readonly moves: PathChange[];
  /** Collects the columns that views have no more. Other views may show these. */
  readonly hiddenIds: Set<Id>;
}

/** What people have put elsewhere in its object. */
export interface MovedField {
  readonly read: Field;
  /** Its way in the model. */
  readonly names: readonly string[];
}

interface Scope extends Following {
  readonly own: TreeItem;
  /** Its definitions, also those that people have made definitions of the model since. */
  readonly definitions: readonly Field[];
  readonly digest: ObjectDigest;
  /** Where the file has the fields, also by the ids that they have in the model. */
  readonly places: Map<Id, string>;
  /** The model's field that was made of a read one, wherever it stands. */
  readonly origins: ReadonlyMap<Id, Field>;
  readonly movedFields: Map<Id, MovedField>;
  /** Whether the model keeps another query than the source has. A view has the columns of its query. */
  readonly keepsQuery: boolean;
}

/**
 * Finds the read fields that people have put somewhere else. Those that stand in another object by now are left out, and
 * those that people have removed are named, since they come back.
 * @returns `movedFields` with the read fields that the model has in another place of the object, by their ids there
 */
export const followMovedFields = <Item extends TreeItem>(
  { own, read }: Sides<TreeItem, Item>,
  following: Following & { readonly digest: ObjectDigest; readonly places: Places },
): { readonly item: Item; readonly places: Places; readonly movedFields: ReadonlyMap<Id, MovedField> } => {
  const { digest } = following;
  const places = new Map(following.places);
  const shared = listShared(following.model, { read, places, digest });
  const definitions = [...(own.definitions?.properties ?? []), ...shared];
  const findOrigin = createFinderWithin(digest, own, [own, ...shared]);
  const origins = new Map(
    [...indexFields(read).values()].flatMap(({ field }) => {
      const origin = field.name ? findOrigin(places.get(field.id)) : undefined;
      const isOther = origin?.id !== field.id && indexFields(own).has(field.id);
      return origin && !isOther ? [[field.id, origin] as const] : [];
    }),
  );
  const keepsQuery = isQueryKept(digest, { own, read });
  const scope: Scope = { ...following, own, definitions, places, origins, movedFields: new Map(), keepsQuery };
  const taken = takeOut(scope, { own, read }, { path: [read.id], names: [getName(own)], holder: own });
  const item = takeOutDefinitions(scope, { own, read: taken });
  addNamingRows(scope, read);
  return { item, places, movedFields: scope.movedFields };
};

/** Keys, indexes and checks share the fate of the columns that they name. */
const addNamingRows = ({ target, model, returnedIds, awayIds }: Scope, read: TreeItem): void => {
  for (const ids of [returnedIds, awayIds]) {
    if (![...indexFields(read).keys()].some((id) => ids.has(id))) continue;
    const place = { target, model: { ...model, collections: [read as Entity] } };
    for (const { id } of listNamingRows(place, read.id, ids)) ids.add(String(id));
  }
};

const isQueryKept = (digest: Digest, { own, read }: Sides<TreeItem, TreeItem>): boolean => {
  const [kept, value] = [own, read].map((view) => textOrEmpty(getProperty(view, 'selectStatement')));
  return (
    Boolean(kept && value) && !star.test(kept ?? '') && kept !== value && digest.hasSaid({ place: queryPlace, value })
  );
};

const queryPlace = joinPlace('', 'selectStatement');

/** It may still give what the select list doesn't name. */
export const star = /(?:\b(?:select|distinct|all)|[,.])\s*\*/i;

interface Position {
  readonly path: IdPath;
  readonly names: readonly string[];
  /** The model's object or named field that holds the fields, as the source has them. */
  readonly holder: TreeItem;
}

/** The read item without the fields that stand in other objects. Those that people have moved within it are known by id. */
const takeOut = <Item extends TreeItem>(scope: Scope, { own, read }: Sides<TreeItem, Item>, at: Position): Item => {
  // Alternatives may have the field, too.
  const known = new Set([...listContent(own), ...listNamed(scope.model, own)]);
  const partners = findOrigins(scope, [...known], read.properties);
  const idsHere = new Set(listNamed(scope.model, at.holder).map(({ id }) => id));
  const properties = read.properties?.flatMap((field): readonly Field[] => {
    const path = [...at.path, field.id];
    if (isMultipleStructureField(field)) return [takeOut(scope, { own, read: field }, { ...at, path })];
    const place = scope.places.get(field.id);
    const origin = partners.get(field.id);
    const isInOther = origin && !idsHere.has(origin.id) && place?.startsWith('#');
    // The definition's content may be in place here, and in the definition, too.
    const copy = isInOther ? createFieldFinder(scope.digest, listNamed(scope.model, at.holder))(place) : undefined;
    const isOfOthers = isInOther && listPlaces(scope.own).get(origin.id) === place;
    const match = copy ?? (isOfOthers ? findCopy(scope, place) : origin);
    // The model may lack a list or a choice that the source has around the same fields by now.
    if (!match && !field.name) return [takeOut(scope, { own: at.holder, read: field }, { ...at, path })];
    if (!match) {
      if (isHidden(scope, field) || isElsewhere(scope, field, at)) return [];
      if (!scope.returnedIds.has(field.id)) return [field];
      // People may have moved some fields out of a document before they have removed it.
      const gone = { own: { id: '' }, read: field };
      return [takeOut(scope, gone, { path, names: [...at.names, getName(field)], holder: gone.own })];
    }

    const whole = takeOutBelow(scope, { own: match, read: field }, at);
    // A definition is no place for a field. One that people have made a definition comes back.
    const isDefinition = indexById(scope.own.definitions?.properties).has(match.id);
    // Alternatives have no names. The source may have moved the field itself, unless it was in this one before.
    const wasHere = scope.places.get(field.id)?.startsWith(`${scope.places.get(read.id)}/`);
    const isHere = listContent(own).some((each) => each === match || getName(each) === getName(field));
    const hasLeft = own !== at.holder && wasHere && !isHere;
    const isMoved = scope.origins.has(field.id) && (hasLeft || !idsHere.has(match.id)) && !isDefinition;
    return [isMoved ? identify(scope, whole, { match, oldPath: path }) : whole];
  });
  const isSame = properties?.length === read.properties?.length;
  return isSame && properties?.every((field, index) => field === read.properties?.[index]) !== false
    ? read
    : { ...read, properties };
};

/** Finds what people have put in place of a reference, while others still use its definition. */
const findCopy = ({ own, digest }: Scope, place: string | undefined): Field | undefined => {
  const { definitions: _, ...inPlace } = own;
  return createFinderWithin(digest, own, [inPlace])(place);
};

const takeOutBelow = (scope: Scope, { own: match, read }: Sides<Field, Field>, at: Position): Field => {
  const { id, name } = read;
  // The source may have the content of one of the object's definitions in place.
  const shown = getShownDefinition(scope.model, match) as Field;
  const isShared = !isReference(read) && indexById(scope.definitions).has(shown.id) && isMadeOf(scope, shown, read);
  const own = isShared ? shown : match;
  // The content of one that has got another type is the model's own.
  const isSameType = listTypes(own).some((type) => listTypes(read).includes(type));
  const isOther =
    !isSameType &&
    ![own, read].some(({ properties }) => properties?.some(({ choice, arrayItem }) => choice ?? arrayItem));
  if (isReference(own) || !own.properties || isOther) return read;
  const names = name ? [...at.names, name] : at.names;
  return takeOut(scope, { own, read }, { names, holder: name ? own : at.holder, path: [...at.path, id] });
};

/** Whether people have made the definition of this document, and not of another one for which it is used, too. */
const isMadeOf = ({ origins }: Scope, definition: Field, read: Field): boolean => {
  const fields = indexFields(definition);
  return [...indexFields(read).keys()].some((id) => fields.has(origins.get(id)?.id ?? ''));
};

/** The definitions of the model that have fields of a read object: people have shared what was its own. */
const listShared = (
  { definitions }: Model,
  { read, places, digest }: { readonly read: TreeItem; readonly places: Places; readonly digest: Digest },
): readonly Field[] => {
  if (!definitions?.properties?.length) return [];
  const found = [...indexFields(read).keys()].flatMap((id) => {
    const noted = digest.findPlaces(places.get(id)).flatMap((place) => listNotedPaths(definitions).get(place) ?? []);
    return (
      noted.map((each) => findFieldById(definitions, each)).find((field) => field && !isStructureType(field)) ?? []
    );
  });
  return [...new Set(found)];
};

const listTaken = memoize((origins: Scope['origins']) => new Set(origins.values()));

/** The model's field for each read one: what was made of it, or else the one that has its name. */
const findOrigins = (
  { origins, own: object, ...naming }: Scope,
  own: readonly Field[] = [],
  read: readonly Field[] = [],
): ReadonlyMap<Id, Field> => {
  const partners = findPartners(
    without(own, (field) => listTaken(origins).has(field)),
    read,
    naming,
  );
  // What stands in another definition of the model isn't the object's own.
  const isNear = (field: Field): boolean => indexFields(object).has(field.id) || own.includes(field);
  return new Map(
    read.flatMap(({ id }) => {
      const origin = origins.get(id);
      const match = origin && isNear(origin) ? origin : partners.get(id);
      return match ? [[id, match] as const] : [];
    }),
  );
};

/** The fields below an item, whether it has a single type or a part for each of several. */
const listContent = ({ properties = [] }: TreeItem): readonly Field[] =>
  properties.flatMap((field) => (isMultipleStructureField(field) ? (field.properties ?? []) : field));

/**
 * Whether the field is a column that the query of the view doesn't give, or one that another view has no more. The query
 * has lost what the table had lost, and gets it back with that, but not what people have taken out of the view before.
 */
const isHidden = (scope: Scope, { id, refIdPath = [] }: Field): boolean => {
  const { keepsQuery, hiddenIds, returnedIds, digest, places } = scope;
  const isBack = refIdPath.some((each) => returnedIds.has(each)) && digest.findPlaces(places.get(id)).length > 0;
  const isLost = (keepsQuery && !isBack) || refIdPath.some((each) => hiddenIds.has(each));
  if (isLost) hiddenIds.add(id);
  return isLost;
};

/** People have made definitions of an object those of the model. Only fields that refer to one need it among their own. */
const takeOutDefinitions = <Item extends TreeItem>(scope: Scope, { own, read }: Sides<TreeItem, Item>): Item => {
  const { definitions } = read;
  if (!definitions?.properties?.length) return read;
  const partners = findOrigins(scope, scope.definitions, definitions.properties);
  const { id, appTarget, modelName } = scope.model;
  const used = listUsed({ id, appTarget, modelName, collections: [read as TreeItem as Entity] });
  const at = { path: [read.id, definitions.id], names: [getName(own)], holder: own };
  const isOwn = (field: Field | undefined): boolean => indexById(own.definitions?.properties).has(field?.id ?? '');
  const isGone = (definition: Field): boolean =>
    !isOwn(partners.get(definition.id)) && !used.has(definition.id) && isElsewhere(scope, definition, at);
  const takeOutOf = (definition: Field): Field => {
    const match = partners.get(definition.id);
    return match ? takeOutBelow(scope, { own: match, read: definition }, at) : definition;
  };
  const properties = mapList(without(definitions.properties, isGone), takeOutOf);
  return { ...read, definitions: { ...definitions, properties } };
};

/** It may have become the item of a list, which has no name. */
const identify = (
  { own, idMap, places, movedFields, moves }: Scope,
  field: Field,
  { match, oldPath }: { readonly match: Field; readonly oldPath: IdPath },
): Field => {
  const { id } = match;
  idMap[field.id] = id;
  places.set(id, places.get(field.id) ?? '');
  const path = indexFields(own).get(id)?.path.slice(1) ?? [];
  moves.push({ oldPath, newPath: [oldPath[0] ?? '', ...path] });
  const role = [...nameKeys, ...fieldRoleKeys];
  movedFields.set(id, { read: field, names: path.flatMap((each) => findFieldById(own, each)?.name || []) });
  return { ...omit<Field>(field, role), ...pick(match, role), id } as Field;
};

/**
 * Whether another object of the model has the field now. What its source says anew of it is left out, and one that nobody
 * has any more comes back: both are named.
 */
const isElsewhere = (scope: Scope, field: Field, { path, names }: Position): boolean => {
  const { model, own, digest, places, idMap, returnedNames, missedNames } = scope;
  const noted = field.name ? digest.findPlaces(places.get(field.id)) : [];
  const notes = without(noted, (place) => listNotedPaths(own).has(place));
  if (notes.length === 0) return false;

  const elsewhere = findElsewhere(model, notes);
  // A migration knows a new name before the next dump has it.
  const isOfOthers = digest.own.findPlaces(places.get(field.id)).length === 0;
  const isOther = isOfOthers && isInFile(scope, digest.own.find(placeOf(`id ${elsewhere?.at(-1)}`)));
  if (isOther) return false;
  const name = [...names, field.name].join('.');
  const id = elsewhere?.at(-1);
  if (!elsewhere || !id) {
    // It has left the view with a column of a table, which is elsewhere.
    if (field.refIdPath?.some((each) => scope.awayIds.has(each))) {
      scope.awayIds.add(field.id);
      return false;
    }
    if (!name.startsWith(`${returnedNames.at(-1)}.`)) returnedNames.push(name);
    for (const each of [field.id, ...indexFields(field).keys()]) scope.returnedIds.add(each);
    return false;
  }
  if (hasNews(scope, field)) missedNames.push(name);
  idMap[field.id] = id;
  // Nothing is joined with a definition, but with what refers to it.
  if (elsewhere[0] === model.definitions?.id) {
    scope.movedFields.set(id, { read: field, names });
    return true;
  }
  scope.moves.push({ oldPath: [...path, field.id], newPath: elsewhere });
  for (const below of indexFields(field).keys()) {
    const place = places.get(below) ?? '';
    // What the model lacks there has the same id in each reading, since notes may name it.
    idMap[below] = findElsewhere(model, digest.findPlaces(place))?.at(-1) ?? getAssociatedId(place, id);
  }
  for (const each of [id, field.id, ...indexFields(field).keys()]) scope.awayIds.add(each);
  return true;
};

const isInFile = ({ places }: Scope, noted: string | undefined): boolean =>
  [...places.values()].some((place) => digestValue(place) === noted);

const hasNews = ({ target, digest, places }: Scope, field: Field): boolean =>
  listFieldStatements(target, field, { places, isHeld: () => false }).some((statement) =>
    statement.value === undefined ? digest.has(statement.place) : !digest.hasSaid(statement),
  );

/** The field that an object of the model was noted to have, by its way from the object that has it now. */
const findElsewhere = (model: Model, notes: readonly string[]): IdPath | undefined => {
  const { definitions } = model;
  for (const item of [...listShownEntities(model), ...(definitions ? [definitions] : [])]) {
    const paths = listNotedPaths(item);
    const noted = notes.find((each) => paths.has(each));
    if (noted !== undefined) return paths.get(noted);
  }
  return undefined;
};

export const listNotedPaths = memoize(
  (item: TreeItem): ReadonlyMap<string, IdPath> =>
    new Map([...indexFields(item)].map(([id, { path }]) => [digestPlace(placeOf(`id ${id}`)), path])),
);
