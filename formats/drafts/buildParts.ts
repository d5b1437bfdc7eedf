/*
 * Turns a draft that knows no target into collections, definitions and relationships of the
 * target. Entities and definitions go through `buildFields` first, because a relationship can only
 * be joined once it is known which fields on its paths were built. Its paths are checked against a
 * model that holds the earlier parts and the new ones, while `finishParts` gets only the new ones.
 * Warnings, reduced choices and found values gather in shared collections on the way and are
 * returned with the parts.
 */
import { getJsonSchemaDraft } from '../../config/descriptors/jsonSchemaDrafts.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { Entity } from '../../model/entity.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { isBlank } from '../../model/objects.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { mapList } from '../../model/lists.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { getNewEntity } from '../../modelling/items/newEntities.ts';
import { addUniqueKey } from '../../modelling/keys/setPrimaryKey.ts';
import { noteEmptyRows } from '../../modelling/columnTypes/emptyRows.ts';
import { createNameChecker } from '../../modelling/names/uniqueNames.ts';
import { joinFields } from '../../modelling/relationships/joinFields.ts';
import type { PartsRequest, ReadResult, ReadWarning } from '../reading/reader.ts';
import { buildFields, type Building } from './buildFields.ts';
import type { EntityDraft, ModelDraft, UniqueKeyDraft } from './draft.ts';
import { finishParts, isNormalizing } from './finishParts.ts';

/** Builds the target's items from a reader's draft, and reports what differs from the file. */
export const buildParts = (
  request: PartsRequest,
  draft: ModelDraft,
  found: readonly ReadWarning[] = [],
): ReadResult => {
  const { target, model, options, earlier } = request;
  const warnings = [...found];
  const reducedChoices = new Set<string>();
  // `buildEntity` copies this object to set a path of its own, but the copies share the callbacks
  // and `valuesFound`. Values found below an entity therefore reach the result only if they are
  // added to that object, not if a copy gets a new one.
  const building: Building = {
    target,
    schemaDraft: getJsonSchemaDraft({ target, model }),
    definitionsPath: [model.id, model.definitions?.id ?? ''],
    isAlphabetical: options.fieldOrder === 'alphabetical',
    keepsNesting: isNormalizing(options),
    warn: (warning) => warnings.push(warning),
    reduceChoice: (name) => reducedChoices.add(name),
    valuesFound: {},
    path: [],
  };

  const makeUnique = createNameChecker({ fieldKeyword: 'collectionName', siblings: [] });
  // The name has to be settled before the fields are built, since `buildEntity` also starts their
  // path with it.
  const collections = draft.entities.map((entity) =>
    buildEntity(building, { ...entity, name: makeUnique(entity.name) }, model),
  );
  const definitions = buildFields(building, draft.definitions ?? []);

  const all = [...earlier, { collections, definitions }];
  const block = {
    id: '',
    ...model.definitions,
    type: 'definitions' as const,
    properties: all.flatMap((parts) => parts.definitions ?? []),
  };
  const known = { ...model, collections: all.flatMap((parts) => parts.collections ?? []), definitions: block };
  // If the target doesn't allow a choice, the choice is no longer in the path, or its fields are gone too.
  const toBuiltPath = (path: IdPath): readonly IdPath[] => {
    // If the choice "b" wasn't built, the path e1, a, b, c becomes e1, a, c. If "c" itself is
    // missing, the list is empty and the path drops out.
    const entity = indexById(known.collections).get(path[0] ?? '');
    const isBuilt = (id: Id, index: number): boolean =>
      entity !== undefined && (index === 0 || indexFields(entity).has(id) || indexFields(block).has(id));
    return isBuilt(path.at(-1) ?? '', path.length - 1) ? [path.filter(isBuilt)] : [];
  };
  const nameApart = createNameChecker({ fieldKeyword: 'name', siblings: [] });
  const relationships = (draft.relationships ?? []).flatMap((ends) => {
    const parentField = ends.parentField.flatMap(toBuiltPath);
    const childField = ends.childField.flatMap(toBuiltPath);
    // Each path gives one path or none, so the sums are equal only if none was lost: two parents
    // and two children with one child lost give 3, not 4. The rest would no longer pair up by
    // order, so `joinFields` then gets the draft's own paths, and only the name of its result is
    // used, for the warning.
    const isWhole = parentField.length + childField.length === ends.parentField.length + ends.childField.length;
    const joined = joinFields({ target, model: known, ...ends, ...(isWhole && { parentField, childField }) });
    if (isWhole) return joined.map((relationship) => ({ ...relationship, name: nameApart(relationship.name) }));

    const message = getTargetText(target, 'READING___RELATIONSHIP_LEFT_OUT', { name: joined[0]?.name ?? '' });
    warnings.push({ message, skipped: 'relationship' });
    return [];
  });

  return {
    parts: finishParts(request, { collections, definitions, relationships }),
    warnings,
    ...(reducedChoices.size > 0 && { reducedChoices: [...reducedChoices] }),
    ...(!isBlank(building.valuesFound) && { valuesFound: building.valuesFound }),
  };
};

const buildEntity = (
  building: Building,
  { id, name, fields, values, uniqueKeys = [] }: EntityDraft,
  model: Model,
): Entity => {
  const { target, warn } = building;
  const built = {
    ...getNewEntity({ target, id, data: { ...values, collectionName: name }, model }),
    properties: buildFields({ ...building, path: [name] }, fields),
  };

  // Each key gets the entity as the key before it left it, so marks and keys add up. A key with a
  // field that is not directly among the entity's properties changes nothing and gives a warning.
  const keyed = uniqueKeys.reduce((entity, key) => {
    const isWhole = key.fieldIds.every((fieldId) => indexById(entity.properties).has(fieldId));
    const next = isWhole ? (markUnique(target, entity, key) ?? addUniqueKey({ target, entity, ...key })) : undefined;
    if (!next) warn({ message: getTargetText(target, 'READING___KEY_LEFT_OUT', { name: key.name }), skipped: 'key' });
    return next ?? entity;
  }, built);
  return uniqueKeys.length > 0 ? noteEmptyRows(target, keyed) : keyed;
};

/** Marks the field of a unique key with a single field as unique, if its type can be. */
const markUnique = (target: TargetConfigs, entity: Entity, { fieldIds: [id, ...others] }: UniqueKeyDraft) => {
  const item = others.length === 0 ? indexById(entity.properties).get(id ?? '') : undefined;
  const descriptors = item ? getConfigStructureByItemAndCategory({ target, item, category: 'field' }) : [];
  if (!item || !descriptors.some(({ fieldKeyword }) => fieldKeyword === 'unique')) return undefined;

  // The field is found again by identity, so `item` has to come from this same entity, not from a
  // copy.
  return {
    ...entity,
    properties: mapList(entity.properties ?? [], (field) => (field === item ? { ...field, unique: true } : field)),
  };
};
