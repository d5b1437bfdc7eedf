import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import { getAssociatedId, getNewGuid, type Id, type IdMap } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { isBlank, omit, pick, textOf } from '../../model/objects.ts';
import {
  definitionOnlyKeys,
  fieldRoleKeys,
  passedOnMetaKeys,
  placeKeys,
  referenceOnlyKeys,
} from '../../model/propertyRoles.ts';
import { resolveDiffOfTree, withoutAddedMark } from '../../model/referenceDiff.ts';
import { replaceIdsByMap } from '../../model/replaceIds.ts';
import { mapProperties, mapPropertiesWithDefinitions } from '../../model/treeWalks.ts';
import { indexFields } from '../fieldIndex.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { compareChildren } from '../edits/referenceDifferences.ts';
import { getChildType } from '../fieldTypes/fieldTypes.ts';
import { renewIds } from '../items/duplicate.ts';
import { getCheckedName } from '../names/uniqueNames.ts';
import { getEmptyDefinitions } from '../items/newEntities.ts';
import { getFieldByType } from '../items/newFields.ts';
import { getDefinitionByReference, isReference } from '../navigation.ts';
import { findAllReferences } from '../references/allReferences.ts';
import { getReferenceChain } from '../references/chains.ts';

/** A field with the content of its definition, in place of a reference. The reference's own values come first. */
export const convertReferenceToAttribute = (target: TargetConfigs, reference: Field, model: Model): Field => {
  // The reference's own differences replace those that the model has for the definition.
  const definition = getDefinitionByReference(reference, model, reference.referenceDiff ? 'stored' : 'shown');

  return convertReferenceToAttributeByDefinition({ target, reference, definition });
};

/**
 * A field with the content that it finally shows: that of its definition, if it is a reference. That may refer to another
 * one. In a damaged file, such references may lead back to themselves, and one of them comes back.
 */
export const resolveReference = ({ target, model }: ModelOfTarget, field: Field): Field => {
  const chain = getReferenceChain(field, (reference) => ({
    ...convertReferenceToAttribute(target, reference as Field, model),
    id: reference.ref ?? '',
  }));
  return chain.at(-1) as Field;
};

export const convertReferenceToAttributeByDefinition = ({
  target,
  reference,
  definition,
}: {
  readonly target: TargetConfigs;
  readonly reference: Field;
  readonly definition: Definition | undefined;
}): Field => {
  // Marks on properties that only references have couldn't be cleared in the field.
  const own = {
    ...omit(reference, referenceOnlyKeys),
    ...(reference.error && { error: omit(reference.error, referenceOnlyKeys) }),
  };
  if (!definition) {
    const text = getFieldByType({ target, type: getChildType(target, 'string') ?? 'string' });
    return { ...text, ...own, type: text.type };
  }

  const content = copyContent(resolveDiffOfTree(definition, reference.referenceDiff));
  const field =
    reference.refType === 'collectionReference' && 'collectionName' in content
      ? convertEntityToField({ target, entity: content as TreeItem as Entity })
      : content;

  const quorvelanMeta = { ...pick(field.quorvelanMeta ?? {}, passedOnMetaKeys), ...reference.quorvelanMeta };
  // A field with another name than the definition doesn't become a pattern or a nameless item because the definition is
  // one.
  const roleKeys = reference.name === field.name ? [] : fieldRoleKeys;

  return {
    ...omit(field, ['name', 'code', 'quorvelanMeta', ...roleKeys]),
    ...own,
    ...describeWithReference(reference, own.description ?? field.description),
    ...(!isBlank(quorvelanMeta) && { quorvelanMeta }),
    // A field that was made a reference by a difference still has its former children.
    ...(field.properties && { properties: field.properties }),
    type: field.type,
    parentRelationship: reference.parentRelationship ?? '',
    childRelationships: reference.childRelationships ?? [],
  };
};

/** Where the content of a definition that contains itself ends. What would follow there is still allowed. */
export const withOpenEnd = (content: Field): Field => ({
  ...omit(content, ['properties']),
  ...(content.properties && { properties: [] }),
  ...('additionalProperties' in content && { additionalProperties: true }),
});

/** The description of a reference and that of the content that replaces it, joined. */
export const describeWithReference = (
  { refDescription }: TreeItem,
  description: string | undefined,
): Pick<TreeItem, 'description'> =>
  textOf(refDescription) ? { description: [refDescription, description].filter(Boolean).join('\n') } : {};

/** Turns a derived entity into one with content of its own. `idMap` leads from the definition's ids to the new ones. */
export const convertReferenceToEntity = (
  reference: Entity,
  definition: Definition,
  /** Whether the model has an id elsewhere. */
  isTaken: (id: Id) => boolean = () => false,
): { readonly collection: Entity; readonly idMap: IdMap } => {
  const content = withoutRepeatedDifferences(copyContent(resolveDiffOfTree(definition, reference.referenceDiff)));
  const { id, bucketId } = reference;
  // The new ids depend only on the old ones: when two people do this and merge their work, each field is there once.
  const createId = (old: Id): Id => {
    const own = getAssociatedId(old, id);
    return isTaken(own) ? createId(own) : own;
  };
  const { item, idMap } = renewIds(convertFieldToEntity(omit(content, placeKeys), bucketId), { id, createId });
  const collection = {
    ...bindInternalReferences(item, idMap),
    ...omit(reference, [...referenceOnlyKeys, 'properties', 'definitions']),
    ...describeWithReference(reference, reference.description ?? item.description),
    collectionName: reference.collectionName || item.collectionName,
  };

  return { collection, idMap };
};

/**
 * The content of a derived entity where each use of its own definitions has only its own differences. Fields that were
 * added to a definition would otherwise be there twice, under different ids.
 */
const withoutRepeatedDifferences = (content: Definition): Definition =>
  mapFieldsBelow(content, (field) => {
    const { referenceDiff, ref = '' } = field;
    const definition = referenceDiff && indexById(content.definitions?.properties).get(ref);
    if (!definition) return field;

    const shown = resolveDiffOfTree(definition, referenceDiff);
    const properties = compareChildren(shown.properties, definition.properties);
    return { ...field, referenceDiff: { ...referenceDiff, properties } };
  });

/** Lets references lead to the copied definitions, and lists them there. */
const bindInternalReferences = (entity: Entity, idMap: IdMap): Entity => {
  const fields = indexFields(entity);
  const findCopy = ({ ref, refIdPath }: TreeItem): Id => idMap[ref ?? refIdPath?.at(-1) ?? ''] ?? '';
  const users = Map.groupBy(findAllReferences(entity), ({ reference }) => findCopy(reference));

  return mapPropertiesWithDefinitions(entity, <Item extends TreeItem>(item: Item): Item => {
    const definitionRefs = item.id === entity.id ? undefined : users.get(item.id)?.map(({ path }) => path);
    const refIdPath = isReference(item) && findCopy(item) !== entity.id ? fields.get(findCopy(item))?.path : undefined;
    return {
      ...omit(item, ['definitionRefs']),
      ...(definitionRefs && { definitionRefs }),
      ...(refIdPath && { ref: refIdPath.at(-1), refIdPath, refType: 'internal' }),
      // The differences contain ids of the definition, too.
      ...(refIdPath && item.referenceDiff && { referenceDiff: replaceIdsByMap(idMap, item.referenceDiff) }),
    };
  });
};

/** A field with children as an entity. */
export const convertFieldToEntity = (field: TreeItem, bucketId: Id = ''): Entity => {
  const { name = '', definitions = getEmptyDefinitions(), collectionName = name, ...content } = field;

  return {
    ...omit(content, ['childType', 'required', 'subschema', 'arrayItem']),
    id: field.id,
    type: 'object',
    collectionName: String(collectionName),
    bucketId,
    properties: field.properties ?? [],
    definitions,
  };
};

/** An entity as a field that holds its fields. */
export const convertEntityToField = ({
  target,
  entity,
  type = getChildType(target, 'document') ?? 'document',
  siblings,
  id = getNewGuid(),
}: {
  readonly target: TargetConfigs;
  readonly entity: Entity;
  readonly type?: string;
  readonly siblings?: readonly Field[];
  readonly id?: Id;
}): Field => {
  const { collectionName, code = '', description = '', comments = '', additionalProperties, schemaId } = entity;

  return {
    ...omit(getFieldByType({ target, type }), ['required']),
    id,
    name: getCheckedName({ name: collectionName, fieldKeyword: 'name', siblings }),
    code,
    description,
    comments,
    ...(additionalProperties !== undefined && { additionalProperties }),
    ...(schemaId !== undefined && { schemaId }),
    properties: entity.properties ?? [],
  };
};

/** A copy of a definition isn't referred to, so it lists no references. All of its fields are its own. */
const copyContent = <Item extends TreeItem>(item: Item): Item => {
  const own = omit(item, definitionOnlyKeys);
  const { properties } = own;

  return properties
    ? { ...own, properties: mapProperties(properties, (field) => omit(withoutAddedMark(field), ['definitionRefs'])) }
    : own;
};
