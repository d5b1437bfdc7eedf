import { boundedMatch } from '../../common/boundedMatch.ts';
import { memoize } from '../../common/memoize.ts';
import { shortenList } from '../../common/shortenList.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { without } from '../../model/lists.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { omit, pick, withChanges } from '../../model/objects.ts';
import { collectIds } from '../../model/replaceIds.ts';
import { fieldRoleKeys, nameKeys } from '../../model/propertyRoles.ts';
import { getFieldPaths } from '../../model/relationship.ts';
import { findEntry, getSourceNotes } from '../../model/sourceDigest.ts';
import { isTransparent } from '../../modelling/edits/sameFields.ts';
import { findFieldById, indexFields } from '../../modelling/fieldIndex.ts';
import { isMultipleStructureField, listTypes, typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { renewIds } from '../../modelling/items/duplicate.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { createNamer } from '../../modelling/names/freeNames.ts';
import { findAllReferences } from '../../modelling/references/allReferences.ts';
import { isReference } from '../../modelling/navigation.ts';
import { getShownDefinition } from '../../modelling/references/chains.ts';
import { markKeyFields } from '../../modelling/keys/markKeyFields.ts';
import { markOfDocuments, placeOf, readNotes, splitNotes } from '../reading/objectNotes.ts';
import { arrangeTypes } from './arrangeAsRead.ts';
import { getOnlyChoice } from './arrangeChoices.ts';
import { isGuess } from './compareTypes.ts';
import { fits, hasSaidType } from './fitsDefinition.ts';
import { isRemoved, keepField, type Keeping, startKeeping } from './keepEdits.ts';
import type { Sides } from './keepValues.ts';
import { fitToTables } from './keyTables.ts';
import { createFieldFinder, listNamed, nameInSchema, withNamesOf } from './namesOfModel.ts';
import { listUsed } from './openReferences.ts';
import { findPartnersInPlace, type PartnerSearch } from './partnersInPlace.ts';
import {
  change,
  findHolder,
  follow,
  listBelow,
  listNamesTo,
  listValuesFound,
  look,
  type Place,
  putTogether,
  type Scope,
  warnOnce,
  withoutBelow,
} from './places.ts';
import {
  getPlaceKey,
  joinPlace,
  keyMarks,
  listFieldStatements,
  listPlaces,
  withoutAlternatives,
} from './statements.ts';
import { tellField, tellOneOfTypes } from './tellField.ts';
import { accepts, widenField } from './widenField.ts';

// A source speaks of paths, such as `customer.home.street`. The model knows where a path lives: in the object itself, in a
// definition behind references, in an alternative of a choice, in a list or a map. Each field is followed to its place
// there, which is found once, for all kinds of sources.

interface Placing extends Pick<Scope, 'joining' | 'definitions' | 'toldWords' | 'asInFile'> {
  /** Whether the source tells all of its fields, and doesn't only show some documents. */
  readonly tells: boolean;
}

/** Both sides of an object as they are merged, with what was read in the places that the model has for it. */
export const placeFields = <Item extends TreeItem>(
  search: PartnerSearch,
  { own, read }: Sides<TreeItem, Item>,
  { tells, ...given }: Placing,
): Sides<TreeItem, Item> & Pick<Keeping, 'edits' | 'isKeyNew' | 'tellsSizes'> => {
  const { joining, asInFile } = given;
  const { target } = joining;
  const keeping = startKeeping(search, asInFile, joining);
  const { places, edits, isKeyNew, tellsSizes } = keeping;
  const scope: Scope = {
    ...given,
    search: { ...search, places },
    digestOf: memoize((owner) => (owner === own ? search.digest : readNotes(search.model, owner.id, joining))),
    own,
    places,
    changed: new Map(),
    newIds: new Set(),
    keeping: tells ? keeping : undefined,
    said: new Map(),
    openedIds: new Set(),
    moved: new Map(),
    waiting: [],
    sources: new Map(),
  };
  places.set(own.id, places.get(read.id) ?? '');
  const root: Place = { item: own, names: [], use: 'own', changes: scope.changed };
  // A definition is a field itself, to which a person may have given another type.
  const isField = tells && !('collectionName' in own);
  const ofField = isField ? keepField(keeping, { own, read }, []) : undefined;
  const arranged: TreeItem = ofField
    ? arrangeTypes(target, ofField.own as Field, ofField.read as TreeItem as Field)
    : tells
      ? own
      : fitToTables(search.model, { own, read }, { file: search.file, isKeyNew });
  if (arranged !== own) change(root, arranged);
  if (!ofField?.hasOwnContent && read.properties) placeBelow(scope, [root], read);
  placeMoved(scope);
  if (tells) placeDefinitions(scope, root, read);
  placeMoved(scope);

  // The values of the object may name its fields, so these come first.
  const ofFields = keeping.kept.splice(0);
  const kept = ofField ? { ...ofField, own: arranged } : keepField(keeping, { own, read }, []);
  const schema = nameInSchema(search.model, own).slice(0, -getName(own).length);
  joining.kept.push(...[...keeping.kept, ...ofFields].map((each) => ({ ...each, name: schema + each.name })));
  const placed = putTogether(own, (item) => look(scope, item));
  const withSources = (field: Field): Field =>
    withChanges(field, pick({ sources: scope.sources.get(field.id) ?? field.sources }, ['sources']));
  const withoutNew = (item: TreeItem): TreeItem => {
    const { properties } = look(scope, item);
    const known = properties && without(properties, ({ id }) => scope.newIds.has(id));
    return withChanges<TreeItem>(look(scope, item), known && { properties: known });
  };
  const before = tells ? putTogether(own, withoutNew) : placed;
  const told = tells ? pickSaid(scope, placed) : mapFieldsBelow(placed, withSources);
  return {
    own: markKeyFields({ target, entity: withBelow(kept.own, before), before: own }),
    read: withBelow(kept.read, told),
    edits,
    isKeyNew,
    tellsSizes,
  };
};

const withBelow = <Item extends TreeItem>(item: Item, from: TreeItem): Item => {
  const lost = ['properties', 'definitions'].filter((keyword) => !(keyword in from));
  return { ...omit<TreeItem>(item, lost), ...pick(from, ['properties', 'definitions']) } as Item;
};

/** What the source has of an object, in the places of the model. */
const pickSaid = ({ said, newIds }: Scope, item: TreeItem): TreeItem => {
  const pickBelow = <Below extends TreeItem>(below: Below): Below | undefined => {
    if (newIds.has(below.id)) return below;
    const properties = below.properties?.flatMap((field) => pickBelow(field) ?? []);
    const definitions = below.definitions && pickBelow(below.definitions);
    if (!said.has(below.id) && !properties?.length && !definitions) return undefined;
    const content = said.get(below.id) ?? omit<TreeItem>(below, ['properties', 'definitions']);
    return { ...content, ...(properties && { properties }), ...(definitions && { definitions }) } as Below;
  };
  return pickBelow(item) ?? (omit<TreeItem>(item, ['properties', 'definitions']) as TreeItem);
};

/**
 * Places the object's own definitions, beside those whose content has gone into the model's. New fields refer to these,
 * too.
 */
const placeDefinitions = (scope: Scope, root: Place, read: TreeItem): void => {
  const { own, changed, definitions: ofModel, said, moved, newIds, openedIds, joining, search } = scope;
  const { definitions } = read;
  if (!definitions?.properties) return;
  const block = own.definitions ?? { ...definitions, properties: [] };
  if (!own.definitions) change(root, { ...look(scope, own), definitions: block });
  joining.idMap[definitions.id] = block.id;
  const partners = findPartnersInPlace(search, { own: block, read: definitions });
  const refer = (field: Field): Field =>
    newIds.has(field.id) && !partners.has(field.ref ?? '') ? withChanges(field, moved.get(field.ref ?? '')) : field;
  const referAll = (): void => {
    for (const changes of [changed, ofModel])
      for (const [id, item] of changes) changes.set(id, mapFieldsBelow(item, refer));
  };
  referAll();

  // Most objects have none.
  const listUsedBy = (item: TreeItem): ReadonlySet<Id> =>
    definitions.properties?.length ? listUsed({ ...search.file, collections: [item as Entity] }) : new Set();
  const place = (properties: readonly Field[]): void =>
    placeBelow(scope, [{ ...root, item: block }], { ...definitions, properties });
  // These may refer to others that people have made definitions of the model.
  place(definitions.properties.filter(({ id }) => partners.has(id)));
  const before = listUsedBy(read);
  const all = [changed, ofModel, said].flatMap((items) => [...items.values()]);
  const others = { ...definitions, properties: without(definitions.properties, ({ id }) => partners.has(id)) };
  const now = listUsedBy({ ...read, definitions: others, properties: all as readonly Field[] });
  // One that nobody has referred to before stays, too.
  const isNew = ({ id }: Field): boolean => !partners.has(id) && !openedIds.has(id) && (!before.has(id) || now.has(id));
  const added = new Set(definitions.properties.filter(isNew));
  if (added.size > 0) place(definitions.properties.filter((each) => partners.has(each.id) || added.has(each)));
  // They may go along with a definition of the model, where the object itself doesn't have them.
  for (const id of collectIds([...added])) joining.idMap[id] ??= id;
  referAll();
};

/** Puts a field where the model has it, and then what is below it. */
const placeField = (scope: Scope, group: readonly Place[], read: Field): void => {
  const { keeping } = scope;
  const [place, ...others] = group;
  const isTold = keeping !== undefined && !isGuess(read) && !isOneOfTypes(scope, place, read);
  // Of several alternatives, nobody knows which one a source has meant.
  if (!place || (isTold && others.length > 0)) return;
  // A key that an import makes is there, too, whatever it is.
  if (keeping && isGuess(read))
    scope.said.set(place.item.id, omit<TreeItem>(look(scope, place.item), ['properties', 'definitions']) as TreeItem);
  if (keeping && !isTold && !isGuess(read)) tellOneOfTypes(scope, { place, read });
  const opened = isTold ? tellField(scope, keeping, { place, read }) : widenField(scope, group, read);
  for (const { places, read: content, isList } of opened) {
    if (isList) placeItems(scope, places, content);
    else if (content.properties) placeBelow(scope, places, content);
  }
};

/** Whether the model has several types where a file without words for that says one of them. */
const isOneOfTypes = (scope: Scope, place: Place | undefined, read: Field): boolean => {
  const { toldWords } = scope;
  const own = place?.item as Field | undefined;
  if (!own?.multipleTypes || !toldWords?.isTold(read) || !listTypes(own).includes(typeOf(read))) return false;
  // Somebody may have chosen this type in the file, where the model itself says another one, or any.
  return toldWords.takeOverField(own, read).multipleTypes !== undefined || hasSaidType(scope, read);
};

const placeItems = (scope: Scope, places: readonly Place[], value: TreeItem): void => {
  const items = places.flatMap((place) => {
    const holder = findHolder(scope, place, value);
    return listBelow(scope, holder.item).flatMap((field) => (field.arrayItem ? { ...holder, item: field } : []));
  });
  for (const item of value.properties ?? []) {
    if (items.length > 0) placeField(scope, items, item);
    else if (places[0]) addField(scope, findHolder(scope, places[0], value), item);
  }
};

/** A document of the model, and its fields for those that were read, by their ids. */
interface Document {
  readonly place: Place;
  readonly partners: Map<Id, Field>;
}

const placeBelow = (scope: Scope, places: readonly Place[], read: TreeItem): void => {
  const { joining, search } = scope;
  const whole = places.map((place) => findFields(scope, place, read));
  const isChoice = scope.keeping && isTransparent(read as Field) && !isMultipleStructureField(read as Field);
  const choices = isChoice ? [] : places.flatMap((place) => listChoices(scope, place, read));
  // A source that has the choice itself also tells what stands beside it.
  const known = new Set(scope.keeping && whole.flatMap(({ partners }) => [...partners.values()].map(({ id }) => id)));
  const { told = [], open = [] } = Object.groupBy(choices, ({ item }) => (known.has(item.id) ? 'told' : 'open'));
  liftFields(scope, { whole: whole[0], told, read });
  takeOverShown(scope, { whole: whole[0], told, read });
  const inChoices = open.map((choice) => listAlternatives(scope, choice, read));
  const all = [whole, ...inChoices];
  for (const [index, field] of (read.properties ?? []).entries()) {
    if (search.movedFields?.has(field.id)) {
      if (whole[0]) scope.waiting.push({ place: whole[0].place, field });
      continue;
    }
    const found = all.map((documents) =>
      documents.flatMap(({ place, partners }): readonly Place[] => {
        const item = partners.get(field.id);
        return item ? [{ ...place, item, names: [...place.names, getName(item)] }] : [];
      }),
    );
    const known = found.flat()[0];
    if (!known && (scope.toldWords?.isTold(field) || (scope.keeping && isRemoved(scope.keeping, field)))) continue;
    if (!known && places[0]) {
      const next = read.properties?.slice(index + 1).find(({ id }) => whole[0]?.partners.has(id));
      const closed = inChoices.flatMap((documents) => {
        const meant = findMeant(scope, documents, read);
        return meant ? [meant.place] : listClosed(scope, documents);
      });
      for (const [at, place] of closed.entries()) addField(scope, place, at === 0 ? field : renewIds(field).item);
      if (closed.length > 0) continue;
      const isTold = scope.keeping && !scope.toldWords;
      const holder = isTold ? whole[0]?.place : chooseDocument(scope, places[0], read);
      addField(scope, isChoice || !holder ? places[0] : holder, field, whole[0]?.partners.get(next?.id ?? ''));
      whole[0]?.partners.set(field.id, field);
    }
    // Many keys may belong to one pattern.
    if (known && Boolean((known.item as Field).isPatternField) === Boolean(field.isPatternField)) {
      joining.idMap[field.id] = known.item.id;
      scope.places.set(known.item.id, scope.places.get(field.id) ?? '');
      if (field.sources && known.use === 'own') scope.sources.set(known.item.id, field.sources);
    }
    // What a source tells of a field is meant for the document itself, if that has it. Documents may show any place.
    const [inWhole = []] = found;
    const groups = scope.keeping && inWhole.length > 0 ? [inWhole] : found;
    const named = known && isRenamed(known.item, field) ? withNamesOf(known.item, field) : field;
    for (const group of groups) if (group.length > 0) placeField(scope, group, named);
  }
  // Of an empty collection, a database only knows the indexes.
  const isEmpty = joining.isOfDatabase && read.properties?.every((field) => isGuess(field) || field.primaryKey);
  if (scope.keeping || (isEmpty && read.properties?.length)) return;
  // Of several alternatives, nobody knows which one a document has meant.
  for (const [document, ...others] of all) if (document && others.length === 0) relax(scope, document, read);
};

/** Places what people have put elsewhere. Where that has no room for it any more, it is back where the source has it. */
const placeMoved = (scope: Scope): void => {
  const { own, search, changed: changes, waiting } = scope;
  if (waiting.length === 0) return;
  const now = putTogether(own, (item) => look(scope, item));
  // The loop also visits those within others.
  for (const { place, field } of waiting) {
    const item = findFieldById(own, field.id);
    const { read, names = [] } = search.movedFields?.get(field.id) ?? {};
    if (!item || !read) continue;
    if (!findFieldById(now, item.id)) {
      const back = { ...omit(item, fieldRoleKeys), ...pick(read, nameKeys), ...pick(item, nameKeys) } as Field;
      const holder = look(scope, place.item);
      change(place, { ...holder, properties: [...(holder.properties ?? []), back] });
    }
    if (field.sources) scope.sources.set(item.id, field.sources);
    const isShared = own.definitions && findFieldById(own.definitions, item.id);
    placeField(scope, [{ item, names, use: isShared ? 'definition' : 'own', changes }], field);
  }
  waiting.length = 0;
};

/** Whether people have renamed a field that the source has in another shape now, such as the content of a definition. */
const isRenamed = (own: TreeItem, read: Field): boolean =>
  own.id !== read.id && !own.isPatternField && Boolean(read.name) && getName(own) !== getName(read);

const findFields = (scope: Scope, place: Place, read: TreeItem): Document => {
  const { search } = scope;
  const holder = findHolder(scope, place, read);
  const properties = listBelow(scope, holder.item);
  const partners = new Map(findPartnersInPlace(search, { own: { ...holder.item, properties }, read }));
  const left = read.properties?.filter(({ id }) => !partners.has(id)) ?? [];
  if (left.length === 0) return { place: holder, partners };
  const patterns = properties.filter(({ isPatternField, name }) => isPatternField && name);
  const [onlyPattern, ...others] = patterns;
  const taken = new Set(partners.values());
  const free = without(properties, (field) => taken.has(field));
  const owner = findOwner(scope, holder.changes, holder.item.id) ?? scope.own;
  const findOrigin = createOriginFinder(scope, owner, free);
  const above = listPlaces(owner).get(holder.item.id);
  for (const field of left) {
    const { id, isPatternField, name, sampleName } = field;
    const key = String(isPatternField ? sampleName : name);
    // A file may have no words for the pattern itself.
    const isOnly = isPatternField && scope.toldWords && others.length === 0;
    const isShown = !scope.keeping || scope.toldWords;
    const pattern = isOnly ? onlyPattern : patterns.find((each) => isShown && boundedMatch(each.name ?? '', key));
    // People may have moved it here, out of an alternative.
    const isLifted = (each: Field): boolean =>
      search.movedFields?.has(each.id) === true &&
      getName(each) === name &&
      indexById(listNamed(search.file, read)).has(each.id);
    const own =
      pattern ??
      properties.find(isLifted) ??
      (name && !isPatternField ? findOrigin(`${above}/${getPlaceKey(field)}`) : undefined);
    if (own) partners.set(id, own);
  }
  return { place: holder, partners };
};

/**
 * Definitions of the model have notes of their own. If people have made one of a document, what that is in has these, and
 * all other uses are read in the same words.
 */
const createOriginFinder = ({ search: { model }, digestOf }: Scope, holder: TreeItem, fields: readonly Field[]) => {
  const createFinder = memoize((owner: TreeItem) => createFieldFinder(digestOf(owner), fields));
  const findIn = (owner: TreeItem, place: string, passed: Set<Id>): Field | undefined => {
    const own = createFinder(owner)(place);
    // Definitions may contain themselves.
    if (own || passed.has(owner.id)) return own;
    passed.add(owner.id);
    for (const path of (owner as Partial<Definition>).definitionRefs ?? []) {
      const [userId = '', , definitionId = ''] = path;
      const user =
        indexById(model.collections).get(userId) ?? indexById(model.definitions?.properties).get(definitionId);
      const found = user && findIn(user, listPlaces(user).get(path.at(-1) ?? '') + place, passed);
      if (found) return found;
    }
    return undefined;
  };
  return (place: string): Field | undefined => (fields.length > 0 ? findIn(holder, place, new Set()) : undefined);
};

/** The choices and conditions of a document. */
const listChoices = (scope: Scope, place: Place, read: TreeItem): readonly Place[] =>
  [place.item, findHolder(scope, place, read).item]
    .flatMap((item, index, [first]) => (index > 0 && item === first ? [] : listBelow(scope, item)))
    .filter((field) => isTransparent(field) && !isMultipleStructureField(field) && field.choice !== 'not')
    .map((item) => ({ ...place, item }));

/** The alternatives of a choice that are documents, at any depth. */
const listAlternatives = (
  scope: Scope,
  choice: Place,
  read: TreeItem,
  above: readonly Id[] = [],
): readonly Document[] =>
  listBelow(scope, choice.item).flatMap((alternative): readonly Document[] => {
    const branch = follow(scope, { ...choice, item: alternative });
    if (alternative.conditional === 'if' || above.includes(branch.item.id)) return [];
    if (listBelow(scope, branch.item).length === 0) return [];
    // Others use the definition, too.
    const isShared = branch.use !== 'own' && scope.keeping && !scope.toldWords;
    const ofType = { ...pick(branch.item, ['type', 'childType']), properties: read.properties } as Field;
    if (isShared && !fits(scope, { own: look(scope, branch.item) as Field, read: ofType })) return [];
    const below = listChoices(scope, branch, read).flatMap((each) =>
      listAlternatives(scope, each, read, [...above, branch.item.id]),
    );
    return [findFields(scope, branch, read), ...below];
  });

/** The names of the fields in a choice or a condition. */
const listNamesIn = (model: Model, choice: Field, above: readonly TreeItem[] = []): readonly string[] => {
  const shown = getShownDefinition(model, choice);
  const fields = above.includes(shown) ? [] : (shown.properties ?? []);
  return fields.flatMap((field) =>
    isTransparent(field) ? listNamesIn(model, field, [...above, shown]) : getName(field),
  );
};

interface Lifting {
  readonly whole: Document | undefined;
  /** The choices that the source has, too. */
  readonly told: readonly Place[];
  readonly read: TreeItem;
}

/**
 * Puts fields beside a choice that the source has moved there, out of its alternatives. What people have renamed or
 * described in one of these stays there.
 */
const liftFields = (scope: Scope, { whole, told, read }: Lifting): void => {
  if (!whole || told.length === 0) return;
  const { search, joining, own } = scope;
  const left = new Set(read.properties?.filter(isTransparent).flatMap((choice) => listNamesIn(search.file, choice)));
  const lifted = without(read.properties ?? [], (field) => isTransparent(field) || left.has(getName(field)));
  const alternatives = lifted.length > 0 ? told.flatMap((choice) => listAlternatives(scope, choice, read)) : [];
  const isOnlyUse = ({ use, item, changes }: Place): boolean =>
    use === 'own' ||
    (changes === scope.changed &&
      findAllReferences(own).filter(({ reference }) => reference.ref === item.id).length === 1);
  const isRepeated = (field: Field): boolean =>
    listFieldStatements(joining.target, field, { places: listPlaces(own) }).every(
      (statement) => statement.value === undefined || search.digest.isAlone(statement),
    );
  for (const { place, partners } of alternatives.filter((each) => isOnlyUse(each.place)))
    for (const field of lifted) {
      const item = partners.get(field.id);
      if (!item || getName(item) !== getName(field) || !isRepeated(item)) continue;
      const { properties = [], ...alternative } = look(scope, place.item);
      change(place, { ...alternative, properties: without(properties, ({ id }) => id === item.id) });
      if (whole.partners.has(field.id)) continue;
      const document = look(scope, whole.place.item);
      const following = read.properties?.slice(read.properties.indexOf(field) + 1) ?? [];
      const [next] = following.flatMap(({ id }) => whole.partners.get(id) ?? []);
      change(whole.place, { ...document, properties: insert(document.properties ?? [], item, next) });
      whole.partners.set(field.id, item);
      scope.places.set(field.id, listPlaces(own).get(item.id) ?? '');
    }
};

/** The only alternative that the documents can have meant, by a constant which tells it apart: `method` is "card". */
const findMeant = (scope: Scope, documents: readonly Document[], read: TreeItem): Document | undefined => {
  const isMeant = ({ partners }: Document): boolean =>
    read.properties?.every((field) => {
      const own = partners.get(field.id);
      const found = listValuesFound(scope, field.id);
      return !own || !found || accepts(scope, own, { ...field, enum: found } as Field);
    }) !== false;
  const [only, ...others] = scope.keeping || documents.length < 2 ? [] : documents.filter(isMeant);
  return others.length === 0 ? only : undefined;
};

/** Puts fields into the alternative where a schema has them, after documents have only shown them beside the choice. */
const takeOverShown = (scope: Scope, { whole, told, read }: Lifting): void => {
  const { search, own } = scope;
  const notes = Object.entries(getSourceNotes(search.model, own.id));
  const isShown = ({ id }: Field): boolean => {
    const sources = notes.filter(([, text]) => findEntry(text, placeOf(`id ${id}`)));
    return sources.length > 0 && sources.every(([source]) => source.startsWith(markOfDocuments));
  };
  const shown = whole && told.length > 0 ? listBelow(scope, whole.place.item).filter(isShown) : [];
  const besides = new Set([...(whole?.partners.values() ?? [])].map(({ id }) => id));
  for (const field of shown.filter(({ id, choice }) => !choice && !besides.has(id))) {
    const places = told.flatMap((choice) => {
      const tellsIt = (each: Field): boolean =>
        listNamed(search.file, each).some(({ name }) => name === getName(field));
      const inFile = read.properties?.find(({ id }) => whole?.partners.get(id)?.id === choice.item.id);
      const partners = inFile && findPartnersInPlace(search, { own: choice.item, read: inFile });
      return (inFile?.properties?.filter(tellsIt) ?? [])
        .flatMap((each) => partners?.get(each.id) ?? [])
        .map((item) => ({
          ...choice,
          item,
        }));
    });
    const [only, ...others] = places;
    if (!whole || !only || others.length > 0 || isReference(only.item)) continue;
    const [document, alternative] = [whole.place.item, only.item].map((item) => look(scope, item)) as [
      TreeItem,
      TreeItem,
    ];
    change(whole.place, { ...document, properties: without(document.properties ?? [], ({ id }) => id === field.id) });
    change(only, { ...alternative, properties: [...(alternative.properties ?? []), field] });
  }
};

/**
 * The alternatives that refuse fields which they don't have themselves: those that know others of these, or else all of
 * them.
 */
const listClosed = (scope: Scope, documents: readonly Document[]): readonly Place[] => {
  const fitting = documents.filter(({ partners }) => partners.size > 0);
  return (fitting.length > 0 ? fitting : documents).flatMap(({ place }) =>
    look(scope, place.item).additionalProperties === false ? place : [],
  );
};

/** If a choice is only one between a document and something else, new fields belong to that document. */
const chooseDocument = (scope: Scope, place: Place, read: TreeItem): Place => {
  const holder = findHolder(scope, place, read);
  const choice = getOnlyChoice({ ...place.item, properties: listBelow(scope, place.item) } as Field);
  if (!choice || (holder.item !== place.item && listBelow(scope, holder.item).length > 0)) return holder;
  const [only, ...others] = listBelow(scope, choice)
    .map((alternative) => follow(scope, { ...place, item: alternative }))
    .filter(({ item }) => listBelow(scope, item).length > 0);
  return only && others.length === 0 ? chooseDocument(scope, only, read) : holder;
};

/** Adds a field in front of the next one that the documents have, too. Other documents may lack it. */
const addField = (scope: Scope, place: Place, given: Field, next?: Field): void => {
  const { joining, places, search, newIds } = scope;
  // What people have put elsewhere stays there, also if the source has something new around it.
  const read = withoutBelow(given, (field, item) => {
    const isMoved = search.movedFields?.has(field.id) === true;
    if (isMoved) scope.waiting.push({ place: { ...place, item }, field });
    return isMoved;
  });
  if (place.use === 'elsewhere') {
    const isNew = !search.digest.has(joinPlace(places.get(read.id) ?? '', 'type'));
    if (isNew) joining.missedNames.push([...place.names, getName(read)].join('.'));
    return;
  }
  const { properties = [] } = look(scope, place.item);
  const noted = places.get(place.item.id) ?? listPlaces(scope.own).get(place.item.id);
  // There may have been an empty one before.
  const isFirst =
    (place.item.properties ?? []).every(({ id, primaryKey }) => primaryKey || newIds.has(id)) &&
    !(noted && search.digest.own.has(joinPlace(noted, 'type')));
  const isTelling = scope.keeping && place.use === 'own';
  // A key of several fields marks them itself, if it comes.
  const own = (read['compositePrimaryKey'] ? omit<Field>(read, [...keyMarks]) : read) as Field;
  // People may have put another one of its name there.
  const isNameTaken = Boolean(own.name) && properties.some((each) => getName(each) === getName(own));
  const named = isNameTaken ? createNamer('name', properties)(own) : own;
  const field = isTelling || isFirst || own.primaryKey || !own.required ? named : { ...named, required: false };
  for (const id of collectIds(field)) {
    newIds.add(id);
    if (!isTelling) joining.idMap[id] ??= id;
  }
  // Others use the definition, too, and may lack its new fields.
  const left = ['compositeKey', ...(scope.keeping ? ['required'] : [])];
  const share = (each: Field): Field => omit<Field>(each, left) as Field;
  const added = place.use === 'own' ? field : mapFieldsBelow(share(field), share);
  change(place, { ...look(scope, place.item), properties: insert(properties, added, next) });
};

/** Inserts a field in front of the next one, or else in front of choices and conditions. */
const insert = (properties: readonly Field[], field: Field, next: Field | undefined): readonly Field[] => {
  const known = properties.findIndex(({ id }) => id === next?.id);
  const last = properties.findLastIndex(({ choice, conditional }) => !choice && !conditional) + 1;
  return properties.toSpliced(known < 0 ? last : known, 0, field);
};

/**
 * A field that some of the documents lack isn't required any more, if only documents have shown that before. What people,
 * a schema or a database have decided stays, and is named.
 */
const relax = (scope: Scope, { place, partners }: Document, read: TreeItem): void => {
  const { joining, search } = scope;
  const brought = new Map(read.properties?.map((field) => [partners.get(field.id)?.id, field]));
  const isNull = ({ id }: Field, known: Field): boolean =>
    listValuesFound(scope, id)?.includes(null) === true && accepts(scope, known, { id, type: 'null' } as Field);
  // Normalization has made the key that leads from the rows of a list to their holder.
  const isOfList = ({ id }: Field): boolean =>
    search.file.relationships?.some(
      ({ childCardinality, childField }) =>
        childCardinality === 'n' && getFieldPaths(childField).some((path) => path.at(-1) === id),
    ) === true;
  const missed = listBelow(scope, place.item).filter((field) => {
    const now = search.movedFields?.get(field.id)?.read ?? brought.get(field.id);
    if (!field.required || field.primaryKey || place.use === 'elsewhere' || now?.required) return false;
    if (!scope.newIds.has(field.id) && isDecided(scope, { own: field, read, now }, place))
      return !now || !(isNull(now, field) || isOfList(now));
    change(place, { ...field, required: false });
    return false;
  });
  if (missed.length === 0) return;
  const above = listNamesTo(scope, place);
  const names = shortenList(missed.map((field) => [...above, getName(field)].join('.'))).join(', ');
  warnOnce(scope, getTargetText(joining.target, 'IMPORT___KEPT_REQUIRED', { names }));
};

/**
 * Whether others than documents have said that a field is required, where `now` is what the file has of it, and `read` its
 * holder there.
 */
const isDecided = (
  scope: Scope,
  { own, read, now }: Sides<Field, TreeItem> & { readonly now: Field | undefined },
  { changes }: Place,
): boolean => {
  const { search, joining, places, digestOf } = scope;
  const { id } = own;
  const holder = findOwner(scope, changes, id);
  if (!holder) return false;
  // Of a definition that people have made of a field, the object has the notes.
  const owner = digestOf(holder).isEmpty ? scope.own : holder;
  const place = listPlaces(holder).get(id) ?? '';
  const inFile = `${places.get(read.id) ?? ''}/${getPlaceKey(own)}`;
  // The document may be one of several types since.
  const named = [places.get(now?.id ?? id) ?? place, place, inFile, withoutAlternatives(place)];
  const said = named.map((each) => joinPlace(each, 'required'));
  const { others } = splitNotes(getSourceNotes(search.model, owner.id), joining);
  const isSaidBy = ([source, text]: readonly [string, string]): boolean =>
    !source.startsWith(markOfDocuments) && said.some((each) => findEntry(text, each));
  const isShown = (each: string): boolean => digestOf(owner).hasSaid({ place: each, value: true });
  return !said.some(isShown) || Object.entries(others).some(isSaidBy);
};

/** The object or the definition of the model that has the field. */
const findOwner = ({ search, own, definitions }: Scope, changes: Place['changes'], id: Id): TreeItem | undefined => {
  const block = search.model.definitions;
  if (changes !== definitions) return own;
  return block && indexById(block.properties).get(indexFields(block).get(id)?.path[1] ?? '');
};
