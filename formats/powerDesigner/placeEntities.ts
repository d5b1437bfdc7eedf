/*
 * Puts what was read into containers, and nests entities along the inheritances of the file. Items
 * and file objects are matched by the ids that `reading.getId` gave out, so the items must carry
 * those ids before they get here. `placeInContainers` sets the container from the owner or the
 * area. `nestSubtypes` sets the parents and ends in `gatherFamilies`, which compares the
 * containers that the entities already have and adds a warning where it moves a family. Entities
 * must therefore be placed before they are nested.
 */
import { getTargetText } from '../../config/texts/getText.ts';
import type { Container } from '../../model/container.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import { withNote } from '../../model/systemData.ts';
import { withContainer } from '../../modelling/entities/membership.ts';
import { getParentIds } from '../../modelling/entities/nesting.ts';
import { alignNesting } from '../../modelling/entities/repairNesting.ts';
import { getNewContainer } from '../../modelling/items/newEntities.ts';
import type { ModelParts } from '../reading/reader.ts';
import { describeOwnProperties } from './nameItems.ts';
import type { PdObject } from './parseFile.ts';
import { codeOf, listAll, listNamed, nameOf, type PdReading, readNotes } from './pdReading.ts';

/**
 * Creates containers for the areas of a logical model, and for users who own tables. All other entities stay outside.
 */
export const placeInContainers = (reading: PdReading, parts: ModelParts): ModelParts => {
  const { target, getId } = reading;
  const owners = [...listAll(reading, 'ArchitectureAreas', 'Area'), ...listAll(reading, 'Users', 'User')];
  // `getId` gives the same id whenever it is asked about the same object, so the lookups below
  // lead to these containers.
  const buckets = owners.map((owner): Container => {
    const bucket = getNewContainer({ target, id: getId(owner), data: { name: nameOf(owner), code: codeOf(owner) } });
    return { ...bucket, ...readNotes(owner), ...describeOwnProperties(bucket, owner) };
  });
  // From member to area. A member attached to several areas gets the last of them, as a later pair
  // replaces an earlier one.
  const areaOf = new Map(
    owners.flatMap((owner) =>
      listNamed(reading, owner, 'AttachedObjects').map((member) => [getId(member), getId(owner)] as const),
    ),
  );
  // `findObject` knows just the ids that `getId` has given out. An item with another id has no
  // owner here.
  const ownerOf = (id: Id): PdObject | undefined => {
    const object = reading.findObject(id);
    return object && listNamed(reading, object, 'Owner')[0];
  };
  // An owner outranks an area. With neither, the container is undefined.
  const place = <Item extends { readonly id: Id; readonly bucketId?: Id }>(item: Item): Item => {
    const owner = ownerOf(item.id);
    return withContainer(item, owner ? getId(owner) : areaOf.get(item.id));
  };
  // A type gets no container of its own, but a note with the id and the code of its owner's
  // container. Without an owner it stays as it is.
  const placeType = (type: Definition): Definition => {
    const owner = ownerOf(type.id);
    return owner ? withNote(type, 'schemaOfType', { bucketId: getId(owner), name: codeOf(owner) }) : type;
  };

  return {
    ...parts,
    buckets,
    collections: parts.collections?.map(place),
    views: parts.views?.map(place),
    definitions: parts.definitions?.map(placeType),
  };
};

/** Nests subtypes below their supertypes, in the same container. */
export const nestSubtypes = (reading: PdReading, entities: readonly Entity[]): readonly Entity[] => {
  const { getId } = reading;
  // The ends of a link are told apart by their type and not by the list they are in, so the four
  // names can be read as one.
  const links = listAll(reading, 'InheritanceLinks', 'InheritanceLink').map((link) =>
    listNamed(reading, link, 'Object1', 'Object2', 'Inheritance', 'Entity'),
  );
  // The key is the object itself. This works because `resolve` returns the same instance that the
  // lists of the model hold.
  const linksOf = Map.groupBy(links, (ends) => ends.find(({ type }) => type === 'Inheritance'));
  const inheritances = listAll(reading, 'Inheritances', 'Inheritance').flatMap((inheritance) => {
    const [parent] = listNamed(reading, inheritance, 'ParentEntity');
    const children = (linksOf.get(inheritance) ?? []).flat().filter(({ type }) => type === 'Entity');
    return parent
      ? children.map((child) => ({ parent: getId(parent), child: getId(child), name: nameOf(inheritance) }))
      : [];
  });
  // Without inheritances, no family is gathered and no warning arises.
  if (inheritances.length === 0) return entities;

  const above = Map.groupBy(inheritances, ({ child }) => child);
  const below = Map.groupBy(inheritances, ({ parent }) => parent);
  const nested = mapList(entities, (entity) => {
    // The set drops a parent that two inheritances share. An entity below a and b gets
    // `parentCollection` a and `parentCollections` [a, b].
    const parentIds = [...new Set(above.get(entity.id)?.map(({ parent }) => parent))];
    const names = new Set(below.get(entity.id)?.flatMap(({ name }) => name || []));
    return {
      ...entity,
      ...(parentIds.length > 0 && { parentCollection: parentIds[0], parentCollections: parentIds }),
      ...(names.size > 0 && { relationName: [...names].join(', ') }),
    };
  });
  // The steps above set parents, but `gatherFamilies` also walks down by `childCollection`, so the
  // nesting is aligned first.
  return gatherFamilies(reading, alignNesting(nested));
};

/** Moves nested entities to one container: that of their supertypes, or none if those have several. */
const gatherFamilies = ({ target, warnings }: PdReading, entities: readonly Entity[]): readonly Entity[] => {
  // An undefined value means "to no container". That is why the end of this function asks `has`
  // and not `get`.
  const moved = new Map<Id, Id | undefined>();
  const known = new Set<Id>();
  for (const entity of entities) {
    if (known.has(entity.id)) continue;

    const family = new Set([entity.id]);
    // A set that grows during the loop also visits the new ids, so this reaches all relatives, up
    // and down. Ids already in it aren't added again, which ends the walk even in a circle.
    for (const id of family) {
      const member = indexById(entities).get(id);
      if (member)
        for (const relative of [...getParentIds(member), ...(member.childCollection ?? [])]) family.add(relative);
    }
    for (const id of family) known.add(id);

    const members = [...family].flatMap((id) => indexById(entities).get(id) ?? []);
    const roots = members.filter((member) => getParentIds(member).length === 0);
    // No container counts as a place too: one root in a container and one outside are two places,
    // and the family leaves its containers.
    const [container, ...others] = new Set(roots.map(({ bucketId }) => bucketId));
    const destination = others.length > 0 ? undefined : container;
    const misplaced = members.filter(({ bucketId }) => bucketId !== destination);
    for (const { id } of misplaced) moved.set(id, destination);

    if (others.length > 0) {
      const superTypesNames = roots.map(({ collectionName }) => collectionName).join(', ');
      warnings.push({ message: getTargetText(target, movedOut, { superTypesNames }) });
      continue;
    }
    // If a lies in a container and b and c below it don't, b and c move, and the warnings name
    // their supertypes a and b.
    const supertypes = new Set(misplaced.flatMap(getParentIds));
    for (const { id, collectionName: superTypeName } of members) {
      if (supertypes.has(id)) warnings.push({ message: getTargetText(target, movedAlong, { superTypeName }) });
    }
  }
  return mapList(entities, (entity) => (moved.has(entity.id) ? withContainer(entity, moved.get(entity.id)) : entity));
};

const movedAlong = 'MODAL_WINDOW___REVERSE_ENGINEERING_PROGRESS_REPLACED_BUCKET_IDS_RE_FROM_POWER_DESIGNER';
const movedOut =
  'MODAL_WINDOW___REVERSE_ENGINEERING_PROGRESS_REPLACED_BUCKET_IDS_MULTIPLE_SUPER_TYPES_RE_FROM_POWER_DESIGNER';
