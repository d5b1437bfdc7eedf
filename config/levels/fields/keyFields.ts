/*
 * Describes the inputs for the keys of a field and for the relationship in which the field is the
 * child. Some inputs change the field, while the name and the cardinality of the relationship are
 * redirected to the relationship found through parentRelationship. Nearly all are locked by the
 * same two conditions, for references to an entity and for fields in a view, which are defined
 * once and combined with anyOf. The partition key and sort key only appear on fields that already
 * are such a key.
 */
import { cardinalities, relationshipTypes } from '../../../model/relationship.ts';
import { anyOf, equals, exists, isAbsent, noneOf, ofParent, ofRoot } from '../../descriptors/conditions.ts';
import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';
import { withChangeAction } from '../shared/withChangeAction.ts';

/**
 * Compares with one of the options of the reference type, so the two texts must stay the same.
 */
const isEntityReference = equals('refType', 'collectionReference');
/**
 * Tests the root of the tree and not the field, because viewOn is a property of the view itself. A
 * field at any depth is recognised this way.
 */
const isInView = ofRoot(exists('viewOn'));

/** The mark as a primary key can't be changed for these fields, wherever they are. A composite key sets it itself. */
export const isFixedAsKey = anyOf(
  isEntityReference,
  isInView,
  equals('isActivated', false),
  equals('compositePrimaryKey', true),
);

/**
 * Leaves out label, keyword and input type, which is why it is checked against a partial
 * descriptor. The relationship name spreads this first and ofRelationship second, so the stricter
 * condition replaces this one. For an ordinary field without a relationship, the foreign
 * collection can thus be chosen, while the name stays locked until parentRelationship is there.
 * The cardinality takes only ofRelationship, so a change here doesn't reach it.
 */
const foreignEnd = {
  valueType: 'string',
  disableForDefinitions: true,
  enableForReference: true,
  disabledOnTab: 'view',
  disabledOnCondition: anyOf(isEntityReference, isInView),
} satisfies Partial<PropertyDescriptor>;

/** These change the relationship whose child is the field, and not the field. */
const ofRelationship = {
  referencedInput: true,
  entityType: 'relationship',
  entityPropertyId: 'parentRelationship',
  disabledOnCondition: anyOf(isEntityReference, isInView, isAbsent('parentRelationship')),
} satisfies Partial<PropertyDescriptor>;

/** Keys, and the relationships of a field. */
export const keyFields = withChangeAction('changeFieldProperty', {
  primaryKey: {
    fieldName: 'PROPERTIES_PANE___PRIMARY_KEY',
    fieldKeyword: 'primaryKey',
    fieldType: 'checkbox',
    valueType: 'boolean',
    changeAction: 'changePrimaryKeyOfField',
    enableForReference: true,
    disabledOnTab: 'view',
    disabledOnCondition: anyOf(isFixedAsKey, noneOf(ofParent(equals('type', 'object')))),
  },
  partitionKey: {
    fieldName: 'PROPERTIES_PANE___PARTITION_KEY',
    fieldKeyword: 'partitionKey',
    fieldType: 'checkbox',
    valueType: 'boolean',
    changeAction: 'changePrimaryKeyOfField',
    dependency: equals('partitionKey', true),
  },
  sortKey: {
    fieldName: 'PROPERTIES_PANE___SORT_KEY',
    fieldKeyword: 'sortKey',
    fieldType: 'checkbox',
    valueType: 'boolean',
    changeAction: '',
    dependency: equals('sortKey', true),
  },
  foreignCollection: {
    ...foreignEnd,
    fieldName: 'PROPERTIES_PANE___FOREIGN_COLLECTION',
    fieldTooltip: 'TOOLTIPS___FOREIGN_COLLECTION',
    fieldKeyword: 'foreignCollection',
    fieldType: 'selecthashed',
    changeAction: 'changeForeignCollectionOfField',
    options: [],
  },
  foreignField: {
    ...foreignEnd,
    fieldName: 'PROPERTIES_PANE___FOREIGN_FIELD',
    fieldTooltip: 'TOOLTIPS___FOREIGN_FIELD',
    fieldKeyword: 'foreignField',
    fieldType: 'detailshashed',
    template: 'collectiontree',
    changeAction: 'changeForeignOfField',
    removeAction: 'removeForeignOfField',
    options: [],
  },
  relationshipType: {
    ...foreignEnd,
    fieldName: 'PROPERTIES_PANE___RELATIONSHIP_TYPE',
    fieldTooltip: 'TOOLTIPS___RELATIONSHIP_TYPE',
    fieldKeyword: 'relationshipType',
    fieldType: 'select',
    changeAction: 'setTypeOfRelationshipForField',
    options: ['', ...Object.values(relationshipTypes)],
  },
  relationshipName: {
    ...foreignEnd,
    ...ofRelationship,
    fieldName: 'PROPERTIES_PANE___RELATIONSHIP_NAME',
    fieldTooltip: 'TOOLTIPS___RELATIONSHIP_NAME',
    fieldKeyword: 'relationshipName',
    fieldType: 'text',
    changeAction: 'renameRelationship',
    entityProperty: 'name',
  },
  cardinality: {
    ...ofRelationship,
    fieldName: 'PROPERTIES_PANE___RELATIONSHIP_CARDINALITY',
    fieldTooltip: 'TOOLTIPS___CARDINALITY',
    fieldKeyword: 'cardinality',
    fieldType: 'select',
    changeAction: 'setChildCardinalityOfRelationship',
    options: cardinalities,
    entityProperty: 'childCardinality',
  },
});
