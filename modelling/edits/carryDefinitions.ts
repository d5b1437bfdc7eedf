import { isEqual } from '../../common/records.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import type { Id, IdMap, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList, without } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { deepPickBy, isBlank, omit } from '../../model/objects.ts';
import { definitionOnlyKeys, nameKeys, pointingKeys } from '../../model/propertyRoles.ts';
import { copyNotesOfFields } from '../../model/sourceDigest.ts';
import { mapPropertiesWithDefinitions, withDifferences } from '../../model/treeWalks.ts';
import {
  convertEntityToField,
  convertReferenceToAttribute,
  convertReferenceToAttributeByDefinition,
  withOpenEnd,
} from '../convert/references.ts';
import { typeOf } from '../fieldTypes/fieldTypes.ts';
import { renewIds } from '../items/duplicate.ts';
import { getEmptyDefinitions } from '../items/newEntities.ts';
import { isSamePath } from '../itemPaths.ts';
import { createNamer } from '../names/freeNames.ts';
import { getDefinitionByReference, isReference, isThere } from '../navigation.ts';
import type { PathChange } from '../paths/rewritePaths.ts';
import { findAllReferences } from '../references/allReferences.ts';
import { getShownDefinition } from '../references/chains.ts';
import { createRefText, findReceivingDefinition } from '../references/definitions.ts';
import { toOwnDefinitions } from '../references/presentPath.ts';
import { getReferenceNames } from '../references/referenceNames.ts';
import { changeItemAt, getStoredPath } from './changeItemAt.ts';
import { changeChildren, changeField, findChild, getChildren, insertFields } from './fieldTree.ts';
import { redirectLinks } from './referenceUse.ts';
import { replaceMovedPaths } from './replaceMovedPaths.ts';

// What refers to a definition can go where that is out of reach: the definitions of an entity are only its own, and
// another model has none of this one's. They go along then, as definitions of the model, unless it has the same already.

export interface Carrying {
  readonly target: TargetConfigs;
  /** The model that the fields come from, or this one. */
  readonly source: Model;
  readonly model: Model;
  /** The entity that takes the fields, whose own definitions they can refer to. */
  readonly ownerId?: Id | undefined;
  /** Whether entities leave definitions of their own to the model, which then go along as they are. */
  readonly isShared?: boolean;
}

export interface Carrier {
  /** The field with references that lead somewhere in the model. */
  readonly fit: (field: Field) => Field;
  /** The model with the definitions that had to go along. */
  readonly addTo: (model: Model) => Model;
  /** From the ids in those definitions to the ones that they have here. */
  readonly idMap: IdMap;
  /** Where definitions of entities are that these leave to the model. */
  readonly moves: readonly PathChange[];
}

export const createCarrier = ({ target, source, model, ownerId, isShared = false }: Carrying): Carrier => {
  const found = new Map<string, IdPath>();
  const idMap: Record<Id, Id> = {};
  const moves: PathChange[] = [];
  let present: Model = model.definitions ? model : { ...model, definitions: getEmptyDefinitions() };
  // The definitions of a derived entity lie in its polyglot definition, among the definitions of the model.
  const origin = indexById(model.collections).get(ownerId ?? '')?.ref;
  const isOutOfReach = ({ refType, refIdPath = [] }: TreeItem): boolean =>
    !isThere(present, refIdPath) ||
    (refType === 'internal' &&
      ownerId !== undefined &&
      (refIdPath[0] === model.id ? refIdPath[2] !== origin : refIdPath[0] !== ownerId));

  const findPlace = (reference: Field): IdPath | undefined => {
    const key = reference.refIdPath?.join() ?? '';
    const known = found.get(key);
    const definition = known ? undefined : getDefinitionByReference(reference, source, 'shown');
    // In a damaged file, definitions may only refer to each other.
    if (!definition || isReference(getShownDefinition(source, definition))) return known;

    const own = omit(
      'collectionName' in definition
        ? convertEntityToField({ target, entity: definition as TreeItem as Entity })
        : definition,
      definitionOnlyKeys,
    ) as Field;
    const { path: holderPath } = findReceivingDefinition(target, present, typeOf(own));
    const { refIdPath: oldPath = [] } = reference;
    const [entityId = '', blockId] = oldPath;
    // A reference may also lead to a field of a definition, which stays there.
    const isOwn = oldPath.length === 3 && indexById(source.collections).get(entityId)?.definitions?.id === blockId;
    const isLeft = isShared && isOwn;
    const siblings = getChildren(present, holderPath);
    const same = siblings.find(
      (each) =>
        nameWithoutNumber(each) === nameWithoutNumber(own) &&
        isSameDefinition({ one: own, source }, { one: each, source: present }),
    );
    if (same) {
      const path = [...holderPath, same.id];
      found.set(key, path);
      pairIds(own, same, idMap);
      if (isLeft) {
        moves.push({ oldPath, newPath: path });
        // Those that it refers to are the same, too.
        fit(own);
      }
      return path;
    }

    const renewed = isLeft ? { item: own, idMap: {} } : renewIds(own);
    const path = [...holderPath, renewed.item.id];
    if (isLeft) moves.push({ oldPath, newPath: path });
    // Its content may lead back to it.
    found.set(key, path);
    Object.assign(idMap, renewed.idMap);
    const named = createNamer('name', siblings)(renewed.item);
    present = insertFields(present, { parentPath: holderPath }, [named]);
    const fitted = fit(named);
    present = changeField(present, path, () => toOwnDefinitions(present, fitted));
    return path;
  };

  const fit = (field: Field, above: ReadonlySet<Id> = new Set()): Field => {
    // What a reference changes in its definition may contain further references.
    const isLost =
      isReference(field) && [field, ...findAllReferences(field).map(({ reference }) => reference)].some(isOutOfReach);
    if (!isLost) {
      const properties = field.properties && mapList(field.properties, (child) => fit(child, above));
      return properties === field.properties ? field : { ...field, properties };
    }

    const refIdPath = isCarried(field) ? findPlace(field) : undefined;
    if (refIdPath) {
      const $ref = createRefText('model', getReferenceNames(present, refIdPath));
      return { ...field, $ref, refType: 'model', refIdPath, ref: refIdPath.at(-1) };
    }
    const { ref = '' } = field;
    const content = convertReferenceToAttribute(target, field, source);
    // The definition may be a reference to another one that is missing as well.
    if (!above.has(ref)) return fit(content, new Set([...above, ref]));
    // The content of a definition that contains itself ends here.
    return isReference(content)
      ? convertReferenceToAttributeByDefinition({ target, reference: field, definition: undefined })
      : withOpenEnd(content);
  };

  return {
    fit: (field) => {
      const fitted = fit(field);
      return toOwnDefinitions(present, fitted);
    },
    addTo: (changed) => (found.size > 0 ? { ...changed, definitions: present.definitions } : changed),
    idMap,
    moves,
  };
};

/** What another model or file defines, or a reference has otherwise, is no definition of this model: it is written out. */
const isCarried = ({ refType, referenceDiff }: Field): boolean =>
  !referenceDiff && refType !== 'external' && refType !== 'vodaravo';

/**
 * Lets a field that has come from another entity take the definitions of that along. Those that a definition of the model
 * needs are the model's from then on, for that entity, too: two of them would soon differ.
 */
export const takeDefinitionsAlong = (target: TargetConfigs, model: Model, path: IdPath): Model => {
  const field = findChild(model, path);
  if (!field) return model;

  const [ownerId] = getStoredPath(model, path);
  const carrier = createCarrier({ target, source: model, model, ownerId, isShared: ownerId === model.id });
  const fitted = carrier.fit(field);
  if (fitted === field) return model;

  const references = [{ reference: field as TreeItem, path }, ...findAllReferences(field, path.slice(0, -1))];
  const now = new Map(
    [fitted, ...findAllReferences(fitted).map(({ reference }) => reference)].map(({ id, ref }) => [id, ref]),
  );
  const moves = references.flatMap(({ reference: { id, ref = '' }, path: at }) => {
    const present = now.get(id);
    return ref && present && present !== ref
      ? [{ oldPath: [...at, ref], newPath: [...at, present], idMap: carrier.idMap }]
      : [];
  });
  const carried = redirectLinks({ target, model: changeField(carrier.addTo(model), path, () => fitted) }, moves);
  return leaveToModel(target, carried, carrier);
};

/** Lets entities refer to definitions of the model in place of their own ones. */
const leaveToModel = (target: TargetConfigs, model: Model, { moves, idMap }: Carrier): Model => {
  if (moves.length === 0) return model;
  const entityIds = [...new Set(moves.flatMap(({ oldPath }) => oldPath[0] ?? []))];
  const newIds = new Map(moves.map(({ oldPath, newPath }) => [oldPath.at(-1) ?? '', newPath.at(-1) ?? '']));
  const links = entityIds.flatMap((id) =>
    findAllReferences(indexById(model.collections).get(id) ?? { id }).flatMap(({ reference: { ref = '' }, path }) => {
      const newId = newIds.get(ref) ?? ref;
      return newId === ref ? [] : [{ oldPath: [...path, ref], newPath: [...path, newId], idMap }];
    }),
  );
  const referring = moves.reduce((changed, move) => {
    const isLeft = ({ id }: Field): boolean => id === move.oldPath.at(-1);
    const left = changeChildren(changed, move.oldPath.slice(0, -1), (children) => without(children, isLeft));
    return referToModel(left, move.oldPath[0] ?? '', move);
  }, model);
  const moved = replaceMovedPaths(target, referring, moves);
  if (links.length === 0) return moved;
  const noted = copyNotesOfFields(moved, entityIds, idMap);
  return redirectLinks({ target, model: noted }, links);
};

/** Lets an entity refer to what was a definition of its own as one of the model. */
export const referToModel = (model: Model, entityId: Id, { oldPath, newPath }: PathChange): Model => {
  const $ref = createRefText('model', getReferenceNames(model, newPath));
  const change = <Item extends TreeItem>(item: Item): Item =>
    item.refType === 'internal' && isSamePath(item.refIdPath ?? [], oldPath)
      ? { ...item, refType: 'model', $ref, refIdPath: newPath, ref: newPath.at(-1) }
      : item;
  return changeItemAt(model, [entityId], (entity) => mapPropertiesWithDefinitions(entity, withDifferences(change)));
};

interface Defined {
  readonly one: Definition;
  readonly source: Model;
}

/** Whether two definitions say the same, whatever their names and ids are, and so do those that they refer to. */
const isSameDefinition = (left: Defined, right: Defined, assumed: ReadonlySet<string> = new Set()): boolean => {
  const pair = `${left.one.id} ${right.one.id}`;
  if (left.one.id === right.one.id || assumed.has(pair)) return true;
  if (!isEqual(listContent(left.one), listContent(right.one))) return false;

  const [referred, others] = [left, right].map(({ one, source }) =>
    [one, ...findAllReferences(one).map(({ reference }) => reference)]
      .filter(isReference)
      .map((reference) => getDefinitionByReference(reference, source, 'shown')),
  );
  return (referred ?? []).every((one, index) => {
    const other = others?.[index];
    return one && other
      ? isSameDefinition({ ...left, one }, { ...right, one: other }, new Set([...assumed, pair]))
      : one === other;
  });
};

const listContent = (definition: Definition): unknown =>
  deepPickBy(
    omit(renewIds(definition, { id: 'id', createId: () => 'id' }).item, [...nameKeys, ...definitionOnlyKeys]),
    (value, key) => !isBlank(value) && !pointingKeys.includes(key) && key !== 'definitionRefs',
  );

const pairIds = (one: TreeItem, other: TreeItem, idMap: Record<Id, Id>): void => {
  idMap[one.id] = other.id;
  one.properties?.forEach((field, index) => pairIds(field, other.properties?.[index] ?? field, idMap));
};

/** Two definitions of one name get numbers, though one of them may have gone along before. */
const nameWithoutNumber = ({ name = '' }: Definition): string => name.replace(/_\d+(?=\$?$)/, '');
