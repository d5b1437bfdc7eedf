/*
 * Describes the inputs for the names and ids of a field, and for the definition it refers to.
 * Several entries write to the same keyword, and their dependencies choose the one that suits the
 * field, for instance an array item or an ordinary field. The business and the technical name are
 * a coupled pair under one naming convention. For references the value of refType makes the
 * choice: two of its values each open their own editor for refPath, and a reference to a
 * collection shows its $ref read-only. Both editors also need a refPath to be there already.
 */
import { allOf, anyOf, equals, exists, isOff, noneOf, ofParent } from '../../descriptors/conditions.ts';
import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';
import { commonProperties } from '../shared/commonProperties.ts';
import { withChangeAction } from '../shared/withChangeAction.ts';

/**
 * The base of name and arrayItemName, which add opposite conditions so that they never apply
 * together. With arrayItem true, name drops out and arrayItemName takes its place. For a subschema
 * that is no array item neither applies, and displayName is offered instead. A new kind of field
 * without a name of its own therefore needs a change in the conditions of both name and
 * displayName. What is set here, such as the validation and the use for references, holds for both
 * variants.
 */
const businessName = {
  fieldName: 'PROPERTIES_PANE___NAME',
  fieldKeyword: 'name',
  fieldType: 'coupled',
  coupledBy: 'namingConvention',
  onCoupleAction: 'onCoupleBusinessName',
  changeAction: 'changeFieldBusinessName',
  shouldValidate: true,
  enableForReference: true,
} satisfies PropertyDescriptor;

/**
 * The counterpart of the business name. Both must give the same text for coupledBy, while each has
 * its own actions for a change and for coupling. The entry code excludes more fields than name
 * does: a pattern field keeps its name and gets a sample name, but no technical name, and a key at
 * the container level has no technical name either. The variant for array items checks arrayItem
 * alone, so these further exclusions don't hold there.
 */
const technicalName = {
  fieldName: 'PROPERTIES_PANE___CODE',
  fieldKeyword: 'code',
  fieldType: 'coupled',
  coupledBy: 'namingConvention',
  onCoupleAction: 'onCoupleTechnicalName',
  changeAction: 'changeFieldTechnicalName',
  shouldValidate: true,
  enableForReference: true,
} satisfies PropertyDescriptor;

/** A part of a primary key can't be left out of scripts as long as the key is in them. */
const isInPrimaryKey = anyOf(equals('primaryKey', true), equals('compositePrimaryKey', true));

/** Names, ids, and whether the field is activated. */
export const namingFields = withChangeAction('changeFieldProperty', {
  name: { ...businessName, dependency: allOf(isOff('arrayItem'), isOff('subschema')) },
  code: {
    ...technicalName,
    dependency: allOf(isOff('arrayItem'), isOff('isPatternField'), isOff('containerLevelKey'), isOff('subschema')),
  },
  oldName: {
    fieldName: 'PROPERTIES_PANE___NAME',
    fieldKeyword: 'name',
    fieldType: 'text',
    valueType: 'string',
    changeAction: 'renameField',
    shouldValidate: true,
    arrayItemDisabled: true,
    enableForReference: true,
    dependency: allOf(isOff('arrayItem'), isOff('subschema')),
  },
  oldCode: {
    fieldName: 'PROPERTIES_PANE___CODE',
    fieldKeyword: 'code',
    fieldType: 'text',
    valueType: 'string',
    shouldValidate: true,
    arrayItemDisabled: true,
    enableForReference: true,
  },
  arrayItemName: { ...businessName, dependency: equals('arrayItem', true) },
  arrayItemCode: { ...technicalName, dependency: equals('arrayItem', true) },
  refName: {
    fieldName: 'PROPERTIES_PANE___NAME',
    fieldKeyword: 'name',
    fieldType: 'text',
    changeAction: '',
    readonly: true,
    arrayItemDisabled: true,
  },
  definitions: {
    fieldName: 'PROPERTIES_PANE___TYPE',
    fieldKeyword: 'name',
    fieldType: 'text',
    changeAction: '',
    readonly: true,
  },
  displayName: {
    fieldName: 'PROPERTIES_PANE___DISPLAY_NAME',
    fieldKeyword: 'displayName',
    fieldType: 'text',
    shouldValidate: true,
    enableForReference: true,
    dependency: anyOf(equals('arrayItem', true), equals('subschema', true), equals('type', 'conditional')),
  },
  sampleName: {
    fieldName: 'PROPERTIES_PANE___SAMPLE_NAME',
    fieldKeyword: 'sampleName',
    fieldType: 'text',
    valueType: 'string',
    shouldValidate: true,
    enableForReference: true,
    dependency: equals('isPatternField', true),
  },
  id: {
    fieldName: 'Id',
    fieldKeyword: 'id',
    fieldType: 'text',
    valueType: 'string',
    changeAction: '',
    readonly: true,
  },
  schemaId: {
    fieldName: 'Id',
    fieldKeyword: 'schemaId',
    fieldType: 'text',
    valueType: 'string',
    changeAction: 'changeSchemaId',
  },
  isActivated: {
    fieldName: 'PROPERTIES_PANE___ACTIVATED',
    fieldTooltip: {
      general: 'TOOLTIPS___ACTIVATED',
      disabled: [{ tooltip: 'TOOLTIPS___ACTIVATED_DISABLED_BY_PK', dependency: isInPrimaryKey }],
    },
    fieldKeyword: 'isActivated',
    fieldType: 'checkbox',
    enableForReference: true,
    dependency: noneOf(
      equals('structureType', true),
      equals('childType', 'response'),
      equals('childType', 'requestBody'),
      ofParent(equals('type', 'definitions')),
      ofParent(equals('childType', 'componentObject')),
    ),
    disabledOnCondition: isInPrimaryKey,
  },
  origin: {
    fieldName: 'PROPERTIES_PANE___ORIGIN',
    fieldKeyword: 'origin',
    fieldType: 'text',
    readonly: true,
    dependency: { key: 'origin', minLength: 1 },
  },
  vodaravoOnly: {
    fieldName: 'Vodaravo only',
    fieldTooltip: 'This attribute will be not imported to the other targets',
    fieldKeyword: 'vodaravoOnly',
    fieldType: 'checkbox',
    enableForReference: true,
  },
});

/** Two inputs for the same property: the definition that the field refers to, by the place of the definition. */
const definitionPath = {
  fieldName: 'PROPERTIES_PANE___REFERENCE',
  fieldKeyword: 'refPath',
  fieldType: 'details',
  template: 'showExternalDefinition',
  shouldValidate: true,
  enableForReference: true,
  disabledOnCondition: commonProperties.refPath.disabledOnCondition,
} satisfies PropertyDescriptor;

/** The target of a reference. */
export const referenceFields = withChangeAction('changeFieldProperty', {
  reference: {
    fieldName: 'PROPERTIES_PANE___REFERENCE',
    fieldKeyword: '$ref',
    fieldType: 'text',
    changeAction: '',
    readonly: true,
    dependency: allOf(exists('refPath'), equals('refType', 'collectionReference')),
  },
  referenceType: {
    fieldName: 'PROPERTIES_PANE___REFERENCE_TYPE',
    fieldKeyword: 'refType',
    fieldType: 'select',
    changeAction: 'changeTypeOfReference',
    disabled: true,
    options: ['internal', 'model', 'external', 'collectionReference', 'vodaravo'],
  },
  refPath: {
    ...definitionPath,
    fieldTooltip: 'edit ref path',
    changeAction: 'changeVodaravoReferencePath',
    dependency: allOf(exists('refPath'), equals('refType', 'vodaravo')),
  },
  externalRefPath: {
    ...definitionPath,
    fieldTooltip: 'Edit ref path',
    changeAction: 'changeReferencePath',
    dependency: allOf(exists('refPath'), equals('refType', 'external')),
  },
});
