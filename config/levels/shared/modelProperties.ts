/*
 * Defines the properties of models, including the select inputs for the database and its version.
 * The detail lists pick entries from modelProperties by key and call dbVendor with the target's
 * name, so the vendor is an argument and not an entry.
 */
import { erdConfig } from '../../defaults/diagramConstants.ts';
import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';
import { colorPicker, commonProperties, coupledName } from './commonProperties.ts';
import { withChangeAction } from './withChangeAction.ts';

/**
 * Entries without a changeAction rely on the general one given first; color names its own. Both
 * name and oldName edit "modelName", as a coupled and as a plain input, so they are alternatives.
 * The group vodaravoModelPaths depends on at least one path being present, and its empty
 * changeAction is deliberate in the sense that paths are not typed in but only removed through
 * removeAction. The polyglot level drops this group by comparing object identity, so lists must
 * refer to this very entry: a spread copy would slip through that filter.
 */
export const modelProperties = withChangeAction('changeModelProperty', {
  name: {
    ...coupledName,
    fieldName: 'PROPERTIES_PANE___MODEL_NAME',
    fieldKeyword: 'modelName',
    onCoupleAction: 'onCoupleModelBusinessName',
    shouldValidate: true,
  },
  code: {
    ...coupledName,
    fieldName: 'PROPERTIES_PANE___MODEL_CODE',
    fieldKeyword: 'code',
    onCoupleAction: 'onCoupleModelTechnicalName',
  },
  oldName: {
    fieldName: 'PROPERTIES_PANE___MODEL_NAME',
    fieldKeyword: 'modelName',
    fieldType: 'text',
    shouldValidate: true,
  },
  description: commonProperties.description,
  author: { fieldName: 'PROPERTIES_PANE___AUTHOR', fieldKeyword: 'author', fieldType: 'text' },
  version: { fieldName: 'PROPERTIES_PANE___VERSION', fieldKeyword: 'version', fieldType: 'text' },
  syncId: {
    fieldName: 'PROPERTIES_PANE___SYNC_ID',
    fieldTooltip: 'TOOLTIPS___SYNC_ID',
    fieldKeyword: 'syncId',
    fieldType: 'text',
  },
  lineage: {
    fieldName: 'PROPERTIES_PANE___LINEAGE',
    fieldKeyword: 'isLineageEnabled',
    fieldType: 'checkbox',
    valueType: 'boolean',
  },
  /** Paths are added by imports from polyglot models, and removed when the links to one are broken. */
  vodaravoModelPaths: {
    fieldName: 'Vodaravo models',
    fieldKeyword: 'vodaravoModelPaths',
    fieldType: 'group',
    changeAction: '',
    removeAction: 'replaceByAttributesAllReferencesToModelAction',
    dependency: { key: 'vodaravoModelPaths', minLength: 1 },
    structure: [
      {
        fieldName: 'PROPERTIES_PANE___NAME',
        fieldKeyword: 'vodaravoModelName',
        fieldType: 'text',
        changeAction: 'changeModelGroupProperty',
        parentType: 'vodaravoModelPaths',
      },
      {
        fieldName: 'LINEAGE___FILE_PATH_AND_NAME',
        fieldKeyword: 'vodaravoModelPath',
        fieldType: 'details',
        template: 'showExternalDefinition',
        changeAction: 'changeModelGroupProperty',
        parentType: 'vodaravoModelPaths',
      },
      {
        fieldName: 'PROPERTIES_PANE___NORMALIZATION',
        fieldKeyword: 'normalization',
        fieldType: 'checkbox',
        changeAction: '',
        parentType: 'vodaravoModelPaths',
        disabled: true,
      },
    ],
  },
  comments: commonProperties.comments,
  color: {
    ...colorPicker,
    fieldName: 'PROPERTIES_PANE___COLOR_OPTION',
    fieldTooltip: 'OPTIONS___COLOR_TOOLTIP',
    fieldKeyword: 'color',
    changeAction: 'changeModelColorOption',
    options: erdConfig.modelBoxColors.colorPickerOptions,
    defaultValue: erdConfig.modelBoxColors.default.light,
  },
});

/** A target stands for one product, so there is nothing to choose. */
export const dbVendor = (name: string): PropertyDescriptor => ({
  fieldName: 'PROPERTIES_PANE___DB_VENDOR',
  fieldTooltip: 'TOOLTIPS___DB_VENDOR',
  fieldKeyword: 'dbVendor',
  fieldType: 'select',
  changeAction: 'changeDbVendorOfModel',
  options: [name],
  disabledOption: true,
});

/**
 * Offers the versions in the order given, so the caller decides how they are sorted. Unlike
 * dbVendor it leaves the options open to choice, and it sets no default. With mongoDbVersions the
 * list would run from "v2.6" to "v8.x".
 */
export const dbVersion = (versions: readonly string[]): PropertyDescriptor => ({
  fieldName: 'PROPERTIES_PANE___DB_VERSION',
  fieldTooltip: 'TOOLTIPS___DB_VERSION',
  fieldKeyword: 'dbVersion',
  fieldType: 'select',
  changeAction: 'changeDbVersionOfModel',
  options: versions,
});
