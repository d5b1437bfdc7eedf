import { memoize } from '../../common/memoize.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { getAssociatedId, type Id, type IdPath } from '../../model/ids.ts';
import { changeById, without } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, omit, pick, textOrEmpty } from '../../model/objects.ts';
import { fieldRoleKeys, nameKeys } from '../../model/propertyRoles.ts';
import { digestPlace, type Digest } from '../../model/sourceDigest.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { isReference } from '../../modelling/navigation.ts';
import type { PathChange } from '../../modelling/paths/rewritePaths.ts';
import { listNamingRows } from '../following/followMoves.ts';
import { placeOf, readNotes } from '../reading/objectNotes.ts';
import { findPartners } from './findPartners.ts';
import type { Joining } from './joining.ts';
import type { Sides } from './keepValues.ts';
import { createFieldFinder } from './namesOfModel.ts';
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

interface MovedField {
  readonly field: Field;
  readonly oldPath: IdPath;
  /** From the object of the model to the field there. */
  readonly ownPath: IdPath;
}

interface Scope extends Following {
  readonly own: TreeItem;
  readonly digest: Digest;
  /** Where the file has the fields, also by the ids that they have in the model. */
  readonly places: Map<Id, string>;
  /** The model's field that was made of a read one, wherever it stands. */
  readonly origins: ReadonlyMap<Id, Field>;
  /** The ids of the model's fields by those of the read ones. */
  readonly partnerIds: Map<Id, Id>;
  readonly moved: MovedField[];
  /** Whether the model keeps another query than the source has. A view has the columns of its query. */
  readonly keepsQuery: boolean;
}

/**
 * The read item with its fields where people have put them in the model. Those that stand in another object by now are
 * left out, and those that people have removed are named, since they come back.
 */
export const followMovedFields = <Item extends TreeItem>(
  { own, read }: Sides<TreeItem, Item>,
  following: Following & { readonly places: Places },
): { readonly item: Item; readonly places: Places } => {
  const digest = readNotes(following.model, own.id, following);
  const places = new Map(following.places);
  const fields = [...indexFields(own).values()].map(({ field }) => field);
  const findOrigin = createFieldFinder(digest, fields, listPlaces(own));
  const origins = new Map(
    [...indexFields(read).values()].flatMap(({ field }) => {
      const origin = field.name ? findOrigin(places.get(field.id)) : undefined;
      const isOther = origin?.id !== field.id && indexFields(own).has(field.id);
      return origin && !isOther ? [[field.id, origin] as const] : [];
    }),
  );
  const keepsQuery = isQueryKept(digest, { own, read });
  const scope: Scope = { ...following, own, digest, places, origins, partnerIds: new Map(), moved: [], keepsQuery };
  const taken = takeOut(scope, { own, read }, { path: [read.id], names: [getName(own)], holderId: own.id });
  const left = takeOutDefinitions(scope, { own, read: taken });
  addNamingRows(scope, read);
  const item = scope.moved
    .toSorted((one, other) => one.ownPath.length - other.ownPath.length)
    .reduce((changed, each) => putInto(scope, changed, { ...each, way: each.ownPath.slice(1), path: [read.id] }), left);
  return { item, places };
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
const star = /(?:\b(?:select|distinct|all)|[,.])\s*\*/i;

interface Position {
  readonly path: IdPath;
  readonly names: readonly string[];
  /** The model's object or named field that holds the fields, as the source has them. */
  readonly holderId: Id;
}

const listTaken = memoize((origins: Scope['origins']) => new Set(origins.values()));

/** The read item without the fields that stand elsewhere in the model. */
const takeOut = <Item extends TreeItem>(scope: Scope, { own, read }: Sides<TreeItem, Item>, at: Position): Item => {
  const { origins, partnerIds } = scope;
  const others = own.properties?.filter((field) => !listTaken(origins).has(field));
  const partners = findPartners(others, read.properties, scope);
  const properties = read.properties?.flatMap((field): readonly Field[] => {
    const match = origins.get(field.id) ?? partners.get(field.id);
    if (!match) return isHidden(scope, field) || isElsewhere(scope, field, at) ? [] : [field];

    partnerIds.set(field.id, match.id);
    const { name } = field;
    const path = [...at.path, field.id];
    const below = { path, names: name ? [...at.names, name] : at.names, holderId: name ? match.id : at.holderId };
    // The content of one that has got another type is the model's own.
    const isKept = isReference(match) || !match.properties || typeOf(match) !== typeOf(field);
    const whole = isKept ? field : takeOut(scope, { own: match, read: field }, below);
    const isMoved = origins.has(field.id) && findHolder(scope.own, match) !== at.holderId;
    if (isMoved) scope.moved.push(describeMove(scope, whole, { match, oldPath: path }));
    return isMoved ? [] : [whole];
  });
  const isSame = properties?.length === read.properties?.length;
  return isSame && properties?.every((field, index) => field === read.properties?.[index]) !== false
    ? read
    : { ...read, properties };
};

/**
 * Whether the field is a column that the query of the view doesn't give, or one that another view has no more. The query
 * has lost what the table had lost, and gets it back with that.
 */
const isHidden = ({ keepsQuery, hiddenIds, returnedIds }: Scope, { id, refIdPath = [] }: Field): boolean => {
  const isBack = refIdPath.some((each) => returnedIds.has(each));
  const isLost = (keepsQuery && !isBack) || refIdPath.some((each) => hiddenIds.has(each));
  if (isLost) hiddenIds.add(id);
  return isLost;
};

/** People have made definitions of an object those of the model. Only fields that refer to one need it among their own. */
const takeOutDefinitions = <Item extends TreeItem>(scope: Scope, { own, read }: Sides<TreeItem, Item>): Item => {
  const { definitions } = read;
  if (!definitions?.properties?.length) return read;
  const partners = findPartners(own.definitions?.properties, definitions.properties, scope);
  const { id, appTarget, modelName } = scope.model;
  const used = listUsed({ id, appTarget, modelName, collections: [read as TreeItem as Entity] });
  const at = { path: [read.id, definitions.id], names: [getName(own)], holderId: own.id };
  const isGone = (definition: Field): boolean =>
    !partners.has(definition.id) && !used.has(definition.id) && isElsewhere(scope, definition, at);
  return { ...read, definitions: { ...definitions, properties: without(definitions.properties, isGone) } };
};

/** The nearest object or field with a name that the model has the field in. */
const findHolder = (own: TreeItem, { id }: Field): Id | undefined => {
  const fields = indexFields(own);
  return fields.get(id)?.path.findLast((above) => above !== id && (above === own.id || fields.get(above)?.field.name));
};

/** It may have become the item of a list, which has no name. So it takes the id by which it is known there. */
const describeMove = (
  { own, idMap, places }: Scope,
  field: Field,
  { match, oldPath }: { readonly match: Field; readonly oldPath: IdPath },
): MovedField => {
  const { id } = match;
  idMap[field.id] = id;
  places.set(id, places.get(field.id) ?? '');
  const role = [...nameKeys, ...fieldRoleKeys];
  const moved = { ...omit<Field>(field, role), ...pick(match, role), id } as Field;
  return { field: moved, oldPath, ownPath: indexFields(own).get(id)?.path ?? [] };
};

/** Puts a field where the model has it. A document that the source lacks comes with what people have put there. */
const putInto = <Item extends TreeItem>(
  scope: Scope,
  item: Item,
  move: MovedField & { readonly way: IdPath; readonly path: IdPath },
): Item => {
  const { digest, own, partnerIds } = scope;
  const [next = '', ...way] = move.way;
  const { properties = [] } = item;
  if (way.length === 0) {
    scope.moves.push({ oldPath: move.oldPath, newPath: [...move.path, move.field.id] });
    return { ...item, properties: [...properties, move.field] };
  }
  const known = properties.find(({ id }) => (partnerIds.get(id) ?? id) === next);
  const holder = indexFields(own).get(next)?.field;
  // People have made a document of a plain column. It stays one, with its content.
  if (!holder || (known && !known.properties && typeOf(known) !== typeOf(holder))) return item;

  const isOwn = ({ id }: Field): boolean => !digest.has(placeOf(`id ${id}`));
  const into = known ?? ({ ...holder, properties: holder.properties?.filter(isOwn) } as Field);
  const filled = putInto(scope, into, { ...move, way, path: [...move.path, into.id] });
  return { ...item, properties: known ? changeById(properties, known.id, () => filled) : [...properties, filled] };
};

/**
 * Whether another object of the model has the field now. What its source says anew of it is left out, and one that nobody
 * has any more comes back: both are named.
 */
const isElsewhere = (scope: Scope, field: Field, { path, names }: Position): boolean => {
  const { model, own, digest, places, idMap, returnedNames, missedNames } = scope;
  const noted = field.name ? digest.findPlaces(places.get(field.id)) : [];
  const notes = without(noted, (each) => listNotedPaths(own).has(each));
  if (notes.length === 0) return false;

  const elsewhere = findElsewhere(model, notes);
  const name = [...names, field.name].join('.');
  const id = elsewhere?.at(-1);
  if (!elsewhere || !id) {
    returnedNames.push(name);
    for (const each of [field.id, ...indexFields(field).keys()]) scope.returnedIds.add(each);
    return false;
  }
  if (hasNews(scope, field)) missedNames.push(name);
  idMap[field.id] = id;
  // Nothing is joined with a definition, but with what refers to it.
  if (elsewhere[0] === model.definitions?.id) return true;
  scope.moves.push({ oldPath: [...path, field.id], newPath: elsewhere });
  for (const below of indexFields(field).keys()) {
    const place = places.get(below) ?? '';
    // What the model lacks there has the same id in each reading, since notes may name it.
    idMap[below] = findElsewhere(model, digest.findPlaces(place))?.at(-1) ?? getAssociatedId(place, id);
  }
  for (const each of [field.id, ...indexFields(field).keys()]) scope.awayIds.add(each);
  return true;
};

const hasNews = ({ target, digest, places }: Scope, field: Field): boolean =>
  listFieldStatements(target, field, { places, isHeld: () => false }).some((statement) =>
    statement.value === undefined ? digest.has(statement.place) : !digest.hasSaid(statement),
  );

/** The field that an object of the model was noted to have, by its way from the object that has it now. */
const findElsewhere = ({ collections = [], definitions }: Model, notes: readonly string[]): IdPath | undefined => {
  for (const item of [...collections, ...(definitions ? [definitions] : [])]) {
    const paths = listNotedPaths(item);
    const noted = notes.find((each) => paths.has(each));
    if (noted !== undefined) return paths.get(noted);
  }
  return undefined;
};

const listNotedPaths = memoize(
  (item: TreeItem): ReadonlyMap<string, IdPath> =>
    new Map([...indexFields(item)].map(([id, { path }]) => [digestPlace(placeOf(`id ${id}`)), path])),
);
