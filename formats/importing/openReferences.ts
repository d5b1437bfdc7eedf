import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { mapList, without } from '../../model/lists.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import { isBlank, withChanges } from '../../model/objects.ts';
import { collectIds } from '../../model/replaceIds.ts';
import { convertReferenceToAttribute } from '../../modelling/convert/references.ts';
import { findChild } from '../../modelling/edits/fieldTree.ts';
import { putContentInField, redirectLinks, type Replacement } from '../../modelling/edits/referenceUse.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { hasSameWords } from '../../modelling/names/splitWords.ts';
import { isReference } from '../../modelling/navigation.ts';
import { findAllReferences } from '../../modelling/references/allReferences.ts';
import { getShownDefinition } from '../../modelling/references/chains.ts';
import { getHeldType } from '../../modelling/typeMapping/findType.ts';
import { readNotes } from '../reading/objectNotes.ts';
import type { ModelParts } from '../reading/reader.ts';
import type { Decision } from './conflicts.ts';
import { getShownContent } from './derivedEntities.ts';
import { findPartners } from './findPartners.ts';
import type { Joining } from './joining.ts';
import type { Sides } from './keepValues.ts';
import { createFinderWithin, isNamed, listNamed } from './namesOfModel.ts';
import type { Noted } from './notesInPlace.ts';
import { findPartnersInPlace, type PartnerSearch, withFieldNamesOf } from './partnersInPlace.ts';
import { listPlaces } from './statements.ts';

export interface OpenedParts {
  readonly parts: ModelParts;
  /** Where the content of a definition is noted that was put in place, by the id of its field. */
  readonly openedFields: ReadonlyMap<Id, Noted>;
}

/**
 * The parts of a file with the content of definitions wherever the model has that content in place. Otherwise an
 * embedded document would give way to a reference, with all that people have written in it. Definitions that nobody
 * refers to after that are left out.
 */
export const openReferences = async (
  model: Model,
  parts: ModelParts,
  decisions: readonly Decision<TreeItem>[],
  joining: Joining,
): Promise<OpenedParts> => {
  const { target, breathe } = joining;
  const openedFields = new Map<Id, Noted>();
  const { collections = [], definitions = [] } = parts;
  if (definitions.length === 0 && collections.every((entity) => isBlank(entity.definitions?.properties)))
    return { parts, openedFields };

  const read = asModel(model, parts);
  const successors = new Map(decisions.map(({ item, existing }) => [item.id, existing?.id]));
  const openedIds = new Set<Id | undefined>();
  /** The definitions whose content was put in place, by the ids of the fields that have it. */
  const openedAt = new Map<Id, Id>();
  const takenIds = collectIds(read);
  let file = read;
  for (;;) {
    const replacements: Replacement[] = [];
    for (const { item, existing, strategy } of decisions) {
      await breathe();
      const object = findObject(file, item.id);
      if (!object || !existing || strategy !== 'merge') continue;
      const own = getShownContent(model, existing);
      const sides = { own, read: object };
      const digest = readNotes(model, own.id, joining);
      const search: PartnerSearch = { model, file, digest, places: listPlaces(object), naming: joining };
      const nameFields = () => withFieldNamesOf(search, sides);
      const ofOwnWords = joining.ownWords?.listUnshared(own, nameFields, { file, successors });
      for (const path of ofOwnWords ?? listOpenPaths(search, sides, target)) {
        // Definitions that use each other would go on for ever.
        const reference = findChild(file, path);
        if (!reference || path.some((id) => reference.ref && openedAt.get(id) === reference.ref)) continue;
        // As the file has it, and not with what was put into that meanwhile.
        const asInFile = (): Field => convertReferenceToAttribute(target, reference, read);
        const replaced = putContentInField({ target, model: file }, path, asInFile, takenIds);
        if (!replaced) continue;
        file = replaced.model;
        replacements.push(replaced.replacement);
        const definitionId = replaced.replacement.oldPath.at(-1) ?? '';
        openedIds.add(definitionId);
        openedAt.set(path.at(-1) ?? '', definitionId);
        const ownerId = successors.get(definitionId);
        const place = listPlaces(item).get(definitionId);
        if (ownerId) openedFields.set(path.at(-1) ?? '', { ownerId, place: '' });
        else if (place) openedFields.set(path.at(-1) ?? '', { ownerId: existing.id, place });
      }
    }
    if (replacements.length === 0) break;
    file = redirectLinks({ target, model: file }, replacements);
  }
  if (file === read) return { parts, openedFields };
  file = shareOwnDefinitions(file, { decisions, openedIds });
  const known = new Set(decisions.flatMap((decision) => listKnownDefinitions(model, decision, joining)));
  const opened = {
    collections: withoutUnusedDefinitions(read, file, known),
    relationships: file.relationships,
    definitions: file.definitions?.properties,
  };
  return { parts: { ...parts, ...opened }, openedFields };
};

/** What was read, for functions that look for definitions in a model. */
export const asModel = ({ id, appTarget, modelName, definitions }: Model, parts: ModelParts): Model => ({
  ...parts,
  id,
  appTarget,
  modelName,
  definitions: { id: definitions?.id ?? '', properties: parts.definitions ?? [] },
});

const findObject = ({ collections, definitions }: Model, id: Id): TreeItem | undefined =>
  indexById(collections).get(id) ?? indexById(definitions?.properties).get(id);

/** The references of a read object for which the model has the same kind of content in place. */
const listOpenPaths = (
  search: PartnerSearch,
  { own, read: object }: Sides<TreeItem, TreeItem>,
  target: TargetConfigs,
): readonly IdPath[] => {
  const { model, file } = search;
  const findOrigin = createFinderWithin(search.digest, own);
  const isHeld = (known: Field, read: Field): boolean => {
    const shown = getShownDefinition(file, read);
    const [held, ownType] = [shown, known].map((field) => getHeldType(target, field));
    return !isReference(shown) && Boolean(known.properties?.length) && ownType === held;
  };
  /** The references to the content of a document, in the list or the choice that the source has around it by now. */
  const listAround = (known: Field, fields: readonly Field[], path: IdPath): readonly IdPath[] =>
    fields.some((field) => isNamed(field) || field.choice === 'allOf' || field.choice === 'not')
      ? []
      : fields.flatMap((field): readonly IdPath[] => {
          const below = [...path, field.id];
          if (!isReference(field)) return listAround(known, field.properties ?? [], below);
          const read = getShownDefinition(file, field);
          return isHeld(known, field) && findPartnersInPlace(search, { own: known, read }).size > 0 ? [below] : [];
        });
  const passed = new Set<string>();
  const listBelow = (sides: Sides<TreeItem, TreeItem>, path: IdPath): readonly IdPath[] => {
    // Alternatives may have the field, too.
    const properties = [...new Set([...(sides.own.properties ?? []), ...listNamed(model, sides.own)])];
    const partners = findPartnersInPlace(search, { own: { ...sides.own, properties }, read: sides.read });
    const { definitions } = sides.read;
    const inFields = (sides.read.properties ?? []).flatMap((field): readonly IdPath[] => {
      // People may have put it elsewhere.
      const known = (field.name && findOrigin(search.places.get(field.id))) || partners.get(field.id);
      const below = [...path, field.id];
      if (!known) return [];
      const shown = getShownDefinition(model, known);
      if (!isReference(field)) {
        const isDocument = !isReference(known) && known.properties?.some(isNamed);
        const around = isDocument ? listAround(known, field.properties ?? [], below) : [];
        if (around.length === 1) return around;
        return isReference(shown) ? [] : listBelow({ own: shown, read: field }, below);
      }
      if (!isReference(known)) return isHeld(known, field) ? [below] : [];
      // The model may have put the content of one definition into another.
      const way = `${field.ref} ${shown.id}`;
      if (!isOwnOfObject(known, field) || passed.has(way)) return [];
      passed.add(way);
      const read = getShownDefinition(file, field);
      return listBelow({ own: shown, read }, [...below, field.ref ?? '']);
    });
    return definitions && sides.own.definitions
      ? [...inFields, ...listBelow({ own: sides.own.definitions, read: definitions }, [...path, definitions.id])]
      : inFields;
  };
  const isEntity = indexById(file.collections).has(object.id);
  return listBelow({ own, read: object }, isEntity ? [object.id] : [file.id, file.definitions?.id ?? '', object.id]);
};

/** Whether an object of the file has a definition of its own where the model shares one, or has that of another file. */
export const isOwnOfObject = (own: Field, read: Field): boolean =>
  (own.refType === 'model' || own.refType === 'external') && read.refType === 'internal';

/**
 * Fields that the model lacks refer to its own definition of an object, where that is what the file has put in place of
 * all others.
 */
const shareOwnDefinitions = (
  file: Model,
  {
    decisions,
    openedIds,
  }: { readonly decisions: readonly Decision<TreeItem>[]; readonly openedIds: ReadonlySet<Id | undefined> },
): Model => {
  const owners = new Map(decisions.map(({ item, existing }) => [item.id, existing]));
  const link = (entity: Entity): Entity => {
    const owner = owners.get(entity.id);
    const { id = '', properties: own = [] } = owner?.definitions ?? {};
    if (!owner || own.length === 0) return entity;
    return mapFieldsBelow(entity, (field) => {
      const read = openedIds.has(field.ref) && indexById(file.definitions?.properties).get(field.ref ?? '');
      const same = read && own.find((each) => hasSameWords(getName(each), getName(read)));
      if (!same) return field;
      const place = { ref: same.id, refIdPath: [owner.id, id, same.id], $ref: `#/definitions/${getName(same)}` };
      return { ...field, ...place, refType: 'internal' };
    });
  };
  return withChanges(file, { collections: mapList(file.collections ?? [], link) });
};

/** The definitions of a read entity that the model has, too, whoever refers to them. */
const listKnownDefinitions = (
  model: Model,
  { item, existing }: Decision<TreeItem>,
  joining: Joining,
): readonly Id[] => {
  if (!existing) return [];
  const own = getShownContent(model, existing).definitions?.properties;
  return [...findPartners(own, item.definitions?.properties, joining).keys()];
};

/** The entities of the file. A definition of their own that nobody has referred to before stays, too. */
const withoutUnusedDefinitions = (before: Model, file: Model, known: ReadonlySet<Id>): readonly Entity[] => {
  const used = listUsed(before);
  const left = listUsed(file);
  const isUnused = ({ id }: TreeItem): boolean => used.has(id) && !left.has(id) && !known.has(id);
  const withoutUnused = ({ definitions, ...entity }: Entity): Entity => ({
    ...entity,
    ...(definitions && {
      definitions: { ...definitions, properties: without(definitions.properties ?? [], isUnused) },
    }),
  });
  return file.collections?.map(withoutUnused) ?? [];
};

/** The ids of the definitions that any object refers to, directly or through others. */
export const listUsed = ({
  collections = [],
  graphConnections = [],
  views = [],
  definitions,
}: Model): ReadonlySet<Id> => {
  const all = [
    ...(definitions?.properties ?? []),
    ...collections.flatMap((entity) => entity.definitions?.properties ?? []),
  ];
  const byId = new Map(all.map((definition) => [definition.id, definition]));
  const listRefs = (item: TreeItem): readonly Id[] =>
    findAllReferences({ ...item, definitions: undefined } as TreeItem).flatMap(({ reference }) => reference.ref ?? []);
  const used = new Set([...collections, ...graphConnections, ...views].flatMap(listRefs));
  // The loop also visits the ids that are added here.
  for (const id of used) {
    const definition = byId.get(id);
    for (const ref of definition ? [definition.ref ?? [], listRefs(definition)].flat() : []) used.add(ref);
  }
  return used;
};
