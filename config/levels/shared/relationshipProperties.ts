/*
 * Describes the pane of a relationship and wraps it into the model's tab of relationships. The
 * properties run from names over the parent's side to the child's side, each with an entity, its
 * key fields and a cardinality, and end with a block for the line's style. An entity has to be
 * chosen before its key fields can be, which isNotChosen enforces for either side. Most properties
 * have an action of their own, as the changes affect a relationship and not the model around it.
 */
import { cardinalities, relationshipTypes } from '../../../model/relationship.ts';
import { erdConfig } from '../../defaults/diagramConstants.ts';
import { anyOf, equals, isAbsent, noneOf } from '../../descriptors/conditions.ts';
import type { ConfigTab } from '../../descriptors/levelConfig.ts';
import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';
import { colorPicker, commonProperties } from './commonProperties.ts';

/**
 * Common to the properties of the style block. The parentType matches the block's keyword,
 * "quorvelanStyles", so both have to change together. It is only a fragment, without a fieldType,
 * hence the check against a partial descriptor.
 */
const style = {
  changeAction: 'changeRelationshipStyleBlockProperty',
  parentType: 'quorvelanStyles',
} satisfies Partial<PropertyDescriptor>;

/**
 * Inputs for how a relationship's line is drawn, each with a default for when nothing is stored.
 * The thickness ranges from 1 to 6 and starts at 2. The keyword "type" means the shape of the line
 * here; the kind of relationship is under "relationshipType" outside the block. The block itself
 * is left out where the level is "entity".
 */
export const lineStyle: readonly PropertyDescriptor[] = [
  {
    ...style,
    fieldName: 'PROPERTIES_PANE___AUTO_POSITIONING',
    fieldTooltip: 'TOOLTIPS___CHANGE_AUTO_POSITIONING',
    fieldKeyword: 'autoPositioning',
    fieldType: 'checkbox',
    defaultValue: true,
  },
  {
    ...style,
    fieldName: 'PROPERTIES_PANE___LINE_TYPE',
    fieldTooltip: 'TOOLTIPS___CHANGE_TYPE',
    fieldKeyword: 'type',
    fieldType: 'select',
    options: ['Orthogonal', 'Oblique'],
    defaultValue: 'Orthogonal',
  },
  {
    ...style,
    fieldName: 'PROPERTIES_PANE___LINE_THICKNESS',
    fieldTooltip: 'TOOLTIPS___CHANGE_THICKNESS',
    fieldKeyword: 'thickness',
    fieldType: 'numeric',
    minValue: 1,
    maxValue: 6,
    defaultValue: 2,
  },
  {
    ...style,
    ...colorPicker,
    fieldName: 'PROPERTIES_PANE___COLOR_OPTION',
    fieldTooltip: 'OPTIONS___COLOR_TOOLTIP',
    fieldKeyword: 'color',
    options: erdConfig.relationshipColors.colorPickerOptions,
    defaultValue: erdConfig.relationshipColors.relationshipColorHex,
  },
];

/**
 * Shared by the parent's and the child's key fields. Several fields may be chosen, as a key can be
 * composite, and their order can be changed through one action for both sides. Adding and removing
 * differ by side, so parentField and childField each supply these actions, along with the
 * condition that disables them.
 */
const keyFields = {
  fieldType: 'tagInput',
  template: 'collectiontree',
  moveIndexSideEffectsAction: 'moveCompositeRelationshipTagIndexSideEffects',
  excelConfigType: 'detailshashed',
  multiple: true,
} satisfies PropertyDescriptor;

/**
 * True if the keyword is missing or holds an empty string, as both mean that no entity is
 * selected. A relationship with a parentCollection but an empty childCollection thus has its
 * parent fields enabled and its child fields disabled. Pass the keyword of the same side, or the
 * inputs would wait for the wrong entity.
 */
const isNotChosen = (keyword: string) => anyOf(isAbsent(keyword), equals(keyword, ''));

/** A relationship's own properties, in the order of their pane. */
const relationshipProperties: readonly PropertyDescriptor[] = [
  {
    fieldName: 'PROPERTIES_PANE___RELATIONSHIP_BUSINESS_NAME',
    fieldTooltip: { general: 'TOOLTIPS___RELATIONSHIP_NAME', delete: 'TOOLTIPS___DELETE_RELATIONSHIP' },
    fieldKeyword: 'name',
    fieldType: 'relationName',
    coupledBy: 'namingConvention',
    changeAction: 'renameRelationship',
    onCoupleAction: 'onCoupleRelationshipBusinessName',
  },
  {
    fieldName: 'PROPERTIES_PANE___RELATIONSHIP_TECHNICAL_NAME',
    fieldTooltip: 'TOOLTIPS___RELATIONSHIP_CODE',
    fieldKeyword: 'code',
    fieldType: 'relationName',
    coupledBy: 'namingConvention',
    changeAction: 'changeRelationshipTechnicalName',
    onCoupleAction: 'onCoupleRelationshipTechnicalName',
  },
  { ...commonProperties.description, changeAction: 'changeDescriptionOfRelationship' },
  {
    ...commonProperties.isActivated,
    changeAction: 'changeIsActivatedPropertyOfRelationship',
    defaultValue: true,
  },
  {
    fieldName: 'PROPERTIES_PANE___COLLECTION_BUCKET',
    fieldTooltip: 'TOOLTIPS___COLLECTION_BUCKET',
    fieldKeyword: 'bucketId',
    fieldType: 'selecthashed',
    template: 'containers',
    changeAction: 'changeRelationshipBucket',
    options: [],
    enableForReference: true,
  },
  {
    fieldName: 'PROPERTIES_PANE___RELATIONSHIP_TYPE',
    fieldTooltip: 'TOOLTIPS___RELATIONSHIP_TYPE',
    fieldKeyword: 'relationshipType',
    fieldType: 'select',
    changeAction: 'setTypeOfRelationship',
    options: Object.values(relationshipTypes),
    defaultValue: relationshipTypes.foreignKey,
  },
  {
    fieldName: 'PROPERTIES_PANE___PARENT_COLLECTION',
    fieldTooltip: 'TOOLTIPS___PARENT_COLLECTION',
    fieldKeyword: 'parentCollection',
    fieldType: 'selecthashed',
    template: 'entities',
    changeAction: 'setparentCollectionOfRelationship',
    options: [],
    preserveOnCleanDependencies: true,
  },
  {
    ...keyFields,
    fieldName: 'PROPERTIES_PANE___PARENT_FIELD',
    fieldTooltip: 'TOOLTIPS___PARENT_FIELD',
    fieldKeyword: 'parentField',
    changeAction: 'addCompositeParentFields',
    removeAction: 'removeCompositeParentField',
    disabledOnCondition: isNotChosen('parentCollection'),
  },
  {
    fieldName: 'PROPERTIES_PANE___PARENT_CARDINALITY',
    fieldTooltip: 'TOOLTIPS___PARENT_CARDINALITY',
    fieldKeyword: 'parentCardinality',
    fieldType: 'select',
    changeAction: 'setParentCardinalityOfRelationship',
    options: cardinalities,
  },
  {
    fieldName: 'PROPERTIES_PANE___CHILD_COLLECTION',
    fieldTooltip: 'TOOLTIPS___CHILD_COLLECTION',
    fieldKeyword: 'childCollection',
    fieldType: 'selecthashed',
    template: 'entities',
    changeAction: 'setchildCollectionOfRelationship',
    options: [],
  },
  {
    ...keyFields,
    fieldName: 'PROPERTIES_PANE___CHILD_FIELD',
    fieldTooltip: 'TOOLTIPS___CHILD_FIELD',
    fieldKeyword: 'childField',
    changeAction: 'addCompositeChildFields',
    removeAction: 'removeCompositeChildField',
    disabledOnCondition: isNotChosen('childCollection'),
  },
  {
    fieldName: 'PROPERTIES_PANE___CHILD_CARDINALITY',
    fieldTooltip: 'TOOLTIPS___CHILD_CARDINALITY',
    fieldKeyword: 'childCardinality',
    fieldType: 'select',
    changeAction: 'setChildCardinalityOfRelationship',
    options: cardinalities,
  },
  { ...commonProperties.comments, changeAction: 'changeCommentsOfRelationship' },
  {
    fieldName: 'PROPERTIES_PANE___BI_DIRECTIONAL',
    fieldKeyword: 'biDirectional',
    fieldType: 'checkbox',
    changeAction: 'changeBiDirectional',
  },
  {
    fieldName: 'PROPERTIES_PANE___STYLE',
    fieldKeyword: 'quorvelanStyles',
    fieldType: 'block',
    changeAction: '',
    addAction: 'addRelationshipBlockItem',
    removeAction: 'removeRelationshipBlockItem',
    parentType: 'relationships',
    dependency: noneOf(equals('level', 'entity')),
    structure: lineStyle,
  },
];

/** The model's relationships, as one list. */
export const relationshipsTab: ConfigTab = {
  tabName: 'PROPERTIES_PANE___TAB_RELATIONSHIPS',
  structure: [
    {
      fieldName: 'PROPERTIES_PANE___RELATIONSHIP',
      fieldTooltip: 'TOOLTIPS___RELATIONSHIP',
      fieldKeyword: 'relationships',
      fieldType: 'group',
      addAction: 'addRelationship',
      removeAction: 'removeRelationship',
      moveAction: 'moveModelGroupItem',
      structure: relationshipProperties,
    },
  ],
};
