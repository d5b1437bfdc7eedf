import type { LevelConfig } from '../../config/descriptors/levelConfig.ts';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import { getContainerLevel, getEntityLevel, getFieldLevel, getViewLevel } from '../../config/levels/levelConfigs.ts';
import { memoize } from '../../common/memoize.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Definition, DefinitionEntityType, TreeItem } from '../../model/field.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import type { Model } from '../../model/model.ts';
import { isReference } from '../navigation.ts';
import { isCrossTargetReference, isVodaravoReference } from './referenceKinds.ts';

/** How far the properties of an item may differ from the polyglot definition that it comes from. */
export interface EditableState {
  readonly isEditableReference: boolean;
  /** The item is reached through a reference, whose type may differ, too. */
  readonly isEditableReferenceDifReference?: boolean;
  /** The item is a reference of its own inside of a polyglot entity. */
  readonly isRootReferenceInVodaravoEntity?: boolean;
  readonly refIdPath?: readonly string[];
  readonly refType?: string;
}

/** The state of an item that is, or stands inside of, a polyglot reference. */
export const getEditableState = (model: Model, item: TreeItem, isInsidePolyglotEntity: boolean): EditableState => {
  const { refIdPath, refType } = item;
  const isPolyglot = isVodaravoReference(item) && !isCrossTargetReference(item, model);

  return {
    isEditableReference: isPolyglot || isInsidePolyglotEntity,
    isEditableReferenceDifReference: isInsidePolyglotEntity,
    isRootReferenceInVodaravoEntity: isReference(item) && isInsidePolyglotEntity,
    ...(refIdPath && { refIdPath, refType }),
  };
};

/** Whether a property may differ from what the polyglot definition says. */
export const isActiveForVodaravo = (state: EditableState, descriptor: PropertyDescriptor): boolean => {
  const { isEditableReference, isEditableReferenceDifReference, isRootReferenceInVodaravoEntity } = state;
  if (!isEditableReference) return false;
  if (state.refIdPath && state.refType !== 'vodaravo' && !isRootReferenceInVodaravoEntity) return false;

  const { changeAction = '', addAction = '', removeAction = '', fieldType, enableForReference = false } = descriptor;
  const isListed = changeActions.has(changeAction) || rowActions.has(addAction) || rowActions.has(removeAction);
  const changesType = changeAction === 'changeTypeOfField' || fieldType === 'dynamic';
  const isAllowed = isListed || (Boolean(isEditableReferenceDifReference) && changesType);

  return isAllowed && (!isRootReferenceInVodaravoEntity || enableForReference);
};

type KeywordSource = (definition: Definition) => readonly string[];

/** By kind of polyglot definition: the properties that a reference to a whole one may have otherwise. */
export const getUpdateVodaravoRootReferencesConfig = (targets: {
  readonly target: TargetConfigs;
  readonly polyglotTarget: TargetConfigs;
}): Readonly<Record<Exclude<DefinitionEntityType, 'field'>, KeywordSource>> => {
  const inBoth =
    (list: (target: TargetConfigs) => readonly string[]): KeywordSource =>
    () => {
      const known = new Set(list(targets.polyglotTarget));
      return list(targets.target).filter((keyword) => known.has(keyword) && !neverOverridden.has(keyword));
    };
  const ofItem = (category: ItemCategory) =>
    inBoth((target) =>
      getConfigStructureByItemAndCategory({ target, item: {}, category }).flatMap(
        ({ fieldKeyword }) => fieldKeyword ?? [],
      ),
    );

  return {
    bucket: inBoth((target) => getKeywordsByCategory(target, 'bucket')),
    collection: inBoth((target) => getKeywordsByCategory(target, 'collection')),
    view: inBoth((target) => getKeywordsByCategory(target, 'view')),
    relationship: ofItem('relationship'),
    decorativeSymbol: ofItem('decorativeSymbol'),
    modelDefinition: (definition) => getModelDefinitionKeywords({ ...targets, definition }),
  };
};

/** The properties of a polyglot model definition that a reference to it may have otherwise. */
export const getModelDefinitionKeywords = ({
  target,
  polyglotTarget,
  definition,
}: {
  readonly target: TargetConfigs;
  readonly polyglotTarget: TargetConfigs;
  readonly definition: Definition;
}): readonly string[] => {
  const known = getFieldKeywords(polyglotTarget);
  const descriptors = getConfigStructureByItemAndCategory({ target, item: definition, category: 'field' });
  const keywords = descriptors
    .filter((descriptor) => isActiveForVodaravo({ isEditableReference: true }, descriptor))
    .flatMap(({ fieldKeyword = '' }) => (known.has(fieldKeyword) ? fieldKeyword : []));

  return [...new Set(keywords)].filter((keyword) => !neverOverridden.has(keyword));
};

/** The properties of a level's details and custom tabs. */
export const getKeywordsByCategory = (
  target: TargetConfigs,
  category: 'bucket' | 'collection' | 'view',
  excludedKeywords: readonly string[] = [],
): readonly string[] =>
  levels[category](target)
    .filter(({ customTab }, index) => index === 0 || customTab)
    .flatMap(({ structure }) => structure)
    .flatMap(({ fieldKeyword }) => (fieldKeyword && !excludedKeywords.includes(fieldKeyword) ? fieldKeyword : []));

const levels: Readonly<Record<'bucket' | 'collection' | 'view', (target: TargetConfigs) => LevelConfig>> = {
  bucket: getContainerLevel,
  collection: getEntityLevel,
  view: getViewLevel,
};

const getFieldKeywords = memoize(
  (target: TargetConfigs): ReadonlySet<string> =>
    new Set(
      Object.values(getFieldLevel(target).structure).flatMap((descriptors) =>
        descriptors.flatMap(({ fieldKeyword }) => fieldKeyword ?? []),
      ),
    ),
);

/** They say what the definition is, not how this use of it looks. */
const neverOverridden: ReadonlySet<string> = new Set(['type', 'childType', 'refPath', 'externalRefPath', 'schemaId']);

const changeActions: ReadonlySet<string> = new Set([
  'changeFieldProperty',
  'changeSchemaId',
  'setRequiredOfField',
  'changePrimaryKeyOfField',
  'changeForeignOfField',
  'removeForeignOfField',
  'changeForeignCollectionOfField',
  'setTypeOfRelationshipForField',
  'changeDefaultValueOfField',
  'changeSampleOfField',
  'changeDefaultDateValueToNowOfField',
  'changeCustomFieldProperty',
  'addEnumProperty',
  'removeEnumProperty',
  'moveEnumProperty',
  'setChildCardinalityOfRelationship',
  'renameRelationship',
  'changeAttributeBlockProperty',
  'changeFieldBusinessName',
  'changeFieldTechnicalName',
  'changeTypeOfChoice',
  'changeFieldStyle',
  'renameField',
]);

const rowActions: ReadonlySet<string> = new Set([
  'addAttributeBlockItem',
  'addAttributeGroupItem',
  'removeAttributeBlockItem',
  'removeAttributeGroupItem',
]);
