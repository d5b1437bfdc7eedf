import { fieldNameKeywords, moveToFront } from '../../config/descriptors/order.ts';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { checkFeature, type FeatureOwner } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';

type Properties = readonly PropertyDescriptor[];

const neverInherited = new Set<string | undefined>(['code', 'type', 'childType']);

/** Adds the inherited properties whose keywords the list doesn't have. */
export const inheritProperties = (own: Properties, inherited: Properties): Properties => {
  const ownKeywords = new Set(own.map(({ fieldKeyword }) => fieldKeyword));
  const added = inherited.filter(
    ({ fieldKeyword }) => !ownKeywords.has(fieldKeyword) && !neverInherited.has(fieldKeyword),
  );
  return moveToFront(fieldNameKeywords, [...own, ...added]);
};

/**
 * Removes properties that relationships of the target don't have, depending on whether they join entities or fields.
 */
export const filterRelationshipProperties = (
  target: FeatureOwner,
  properties: Properties,
  alsoWithout: readonly string[] = [],
): Properties => {
  const joinsEntities = checkFeature(target, 'relationships.connectOnEntityLevel');
  const joinsFields = checkFeature(target, 'relationships.connectOnFieldLevel');
  return without(properties, [
    ...alsoWithout,
    ...(joinsEntities && !joinsFields ? fieldEndKeywords : []),
    ...(joinsEntities ? [] : ['bucketId', 'biDirectional']),
  ]);
};

const fieldEndKeywords = ['parentField', 'childField', 'parentCardinality', 'childCardinality', 'relationshipType'];

/** Removes properties that a field can't have at its place. */
export const filterFieldProperties = ({
  target,
  properties,
  parentItem,
  isGraphConnection = false,
  isDocumentSubschema = false,
}: {
  readonly target: TargetConfigs;
  readonly properties: Properties;
  readonly parentItem?: object;
  /** Whether the field belongs to the edges of a graph. */
  readonly isGraphConnection?: boolean;
  /**
   * Whether the field is an alternative of a choice that only groups fields. It has hardly any properties of its own.
   */
  readonly isDocumentSubschema?: boolean;
}): Properties => {
  const isInTypedJson =
    checkFeature(target, 'enableJsonType') && Boolean(parentItem && Reflect.get(parentItem, 'physicalType'));
  const joinsEntities = checkFeature(target, 'relationships.connectOnEntityLevel');
  const joinsFields = checkFeature(target, 'relationships.connectOnFieldLevel');
  const hasNoForeignKey = joinsEntities && (!joinsFields || isGraphConnection);

  const ofSubschema = new Set(
    target.fieldConfiguration.structure['subschema']?.map(({ fieldKeyword }) => fieldKeyword),
  );
  const allowed = isDocumentSubschema
    ? properties.filter(({ fieldKeyword }) => ofSubschema.has(fieldKeyword))
    : properties;

  return without(allowed, [
    ...(isInTypedJson ? ['physicalType'] : []),
    ...(hasNoForeignKey ? ['foreignField', 'foreignCollection', 'relationshipType'] : []),
  ]);
};

const without = (properties: Properties, keywords: readonly string[]): Properties =>
  keywords.length === 0
    ? properties
    : properties.filter(({ fieldKeyword }) => fieldKeyword === undefined || !keywords.includes(fieldKeyword));
