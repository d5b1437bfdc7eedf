import { relationshipTypes } from '../../../model/relationship.ts';
import { equals } from '../../descriptors/conditions.ts';
import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';
import { sharedField } from '../../levels/fields/sharedField.ts';
import { keyAndAlgorithm } from '../../levels/mongoDb/encryption.ts';

const encryptionOption = { changeAction: 'changeAttributeBlockProperty', parentType: 'encryptionOptions' };

const isExplicit: PropertyDescriptor = {
  ...encryptionOption,
  fieldName: 'PROPERTIES_PANE___ENCRYPTION_EXPLICIT',
  fieldTooltip: 'TOOLTIPS___ENCRYPTION_EXPLICIT',
  fieldKeyword: 'explicit',
  fieldType: 'checkbox',
};

const encryptMetadata: PropertyDescriptor = {
  ...encryptionOption,
  fieldName: 'PROPERTIES_PANE___ENCRYPT_METADATA',
  fieldTooltip: 'TOOLTIPS___ENCRYPT_METADATA',
  fieldKeyword: 'encryptMetadata',
  fieldType: 'checkbox',
};

const encryptionOptions = (structure: readonly PropertyDescriptor[]): PropertyDescriptor => ({
  fieldName: 'PROPERTIES_PANE___ENCRYPTION_OPTIONS',
  fieldTooltip: 'TOOLTIPS___ENCRYPTION_OPTIONS',
  fieldKeyword: 'encryptionOptions',
  fieldType: 'block',
  addAction: 'addAttributeBlockItem',
  removeAction: 'removeAttributeBlockItem',
  structure,
});

const estimate = (fieldKeyword: string, fieldName: string): PropertyDescriptor => ({
  fieldName,
  fieldKeyword,
  fieldType: 'numeric',
  valueType: 'number',
  allowNegative: false,
  minValue: 0,
  step: 1,
  changeAction: 'changeAttributeBlockProperty',
  parentType: 'quantification',
});

const unitOfEstimate = (fieldKeyword: string, fieldName: string): PropertyDescriptor => ({
  fieldName,
  fieldTooltip: 'Select from list of options',
  fieldKeyword,
  fieldType: 'select',
  options: ['single', 'thousand', 'million', 'billion'],
  defaultValue: 'single',
  changeAction: 'changeAttributeBlockProperty',
  parentType: 'quantification',
});

/** Properties that are specific to fields of MongoDB. */
export const mongoDbField = {
  /** Set for a document that was created as a database reference. */
  dbRef: {
    fieldName: 'DBRef',
    fieldKeyword: 'dbRef',
    fieldType: 'checkbox',
    changeAction: 'setRequiredOfField',
    disabled: true,
  },
  /** For types that can't be foreign keys. */
  relationshipType: {
    ...sharedField.relationshipType,
    options: ['', relationshipTypes.foreignMaster],
    disabledOnCondition: equals('refType', 'collectionReference'),
  },
  fieldEncryption: {
    fieldName: 'PROPERTIES_PANE___FIELD_ENCRYPTION',
    fieldKeyword: 'encrypt',
    fieldType: 'checkbox',
    changeAction: 'changeFieldProperty',
  },
  fieldEncryptionOptions: encryptionOptions([isExplicit, ...keyAndAlgorithm(encryptionOption)]),
  documentEncryptionOptions: encryptionOptions([isExplicit, encryptMetadata, ...keyAndAlgorithm(encryptionOption)]),
  /** The expected number of items in an array. */
  quantification: {
    fieldName: 'Quantification',
    fieldTooltip: '',
    fieldKeyword: 'quantification',
    fieldType: 'block',
    addAction: 'addAttributeBlockItem',
    removeAction: 'removeAttributeBlockItem',
    structure: [
      estimate('minimum', 'Minimum'),
      unitOfEstimate('minUnit', 'Min unit'),
      estimate('likely', 'Likely'),
      unitOfEstimate('likelyUnit', 'Likely unit'),
      estimate('maximum', 'Maximum'),
      unitOfEstimate('maxUnit', 'Max unit'),
    ],
  },
} satisfies Readonly<Record<string, PropertyDescriptor>>;
