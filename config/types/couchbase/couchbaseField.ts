/*
 * Adapts the shared field properties to Couchbase, where the bucket decides about some fields.
 * Each shared descriptor is copied, loses the attributes that don't apply, and gets a condition
 * that disables it. The condition comes after the spread, so it replaces a shared one instead of
 * adding to it. A field with key or documentKind set to true is locked by followsBucket, while
 * other fields stay open unless a further condition holds.
 */
import { omit } from '../../../model/objects.ts';
import { anyOf, equals, isAbsent, isOff, noneOf, ofParent } from '../../descriptors/conditions.ts';
import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';
import { sharedField } from '../../levels/fields/sharedField.ts';
import { primaryKeyStructure } from './primaryKeyStructure.ts';

/** Fields with a document's key or its kind depend on the bucket's settings. */
const followsBucket = anyOf(equals('key', true), equals('documentKind', true));
/**
 * Has the same condition as the lock of name, type and childType, so that the tooltip and the lock
 * come and go together.
 */
const lockedTooltip = { disabled: [{ tooltip: 'TOOLTIPS___SET_AT_BUCKET', dependency: followsBucket }] };

/**
 * For properties that only the bucket's settings lock. The shared descriptor itself stays
 * unchanged.
 */
const foreignEnd = (descriptor: PropertyDescriptor): PropertyDescriptor => ({
  ...omit(descriptor, ['valueType', 'disabledOnTab']),
  disabledOnCondition: followsBucket,
});

/**
 * Also disabled while the field has no parentRelationship, as there is nothing yet to name or
 * count.
 */
const ofRelationship = (descriptor: PropertyDescriptor): PropertyDescriptor => ({
  ...descriptor,
  disabledOnCondition: anyOf(followsBucket, isAbsent('parentRelationship')),
});

/** Properties that are specific to fields of Couchbase documents. */
export const couchbaseField = {
  name: {
    ...sharedField.name,
    fieldTooltip: lockedTooltip,
    dependency: isOff('arrayItem'),
    disabledOnCondition: followsBucket,
  },
  type: {
    ...omit(sharedField.type, ['typeable', 'valueType']),
    fieldTooltip: lockedTooltip,
    disabledOnCondition: followsBucket,
  },
  childType: {
    ...omit(sharedField.childType, ['typeable', 'data', 'valueType']),
    fieldTooltip: lockedTooltip,
    disabledOnCondition: followsBucket,
  },
  dependencies: {
    ...omit(sharedField.dependencies, ['dependency', 'valueType', 'enableForReference']),
    disabledOnCondition: followsBucket,
  },
  required: { ...omit(sharedField.required, ['dependency', 'valueType']), disabledOnCondition: followsBucket },
  primaryKey: {
    ...omit(sharedField.primaryKey, ['enableForReference', 'disabledOnTab', 'valueType']),
    changeAction: 'changeFieldProperty',
    disabledOnCondition: anyOf(followsBucket, noneOf(ofParent(equals('type', 'object'))), equals('isActivated', false)),
  },
  primaryKeyStructure,
  foreignCollection: foreignEnd(sharedField.foreignCollection),
  foreignField: foreignEnd(sharedField.foreignField),
  relationshipType: foreignEnd(sharedField.relationshipType),
  relationshipName: ofRelationship(sharedField.relationshipName),
  cardinality: ofRelationship(sharedField.cardinality),
} satisfies Readonly<Record<string, PropertyDescriptor>>;
