/*
 * Defines the properties of containers, which the stored names and actions call buckets. Shared
 * descriptors get the container's own actions where they need them, and the detail lists then pick
 * entries by key.
 */
import { erdConfig } from '../../defaults/diagramConstants.ts';
import { colorPicker, commonProperties, coupledName } from './commonProperties.ts';
import { withChangeAction } from './withChangeAction.ts';

/**
 * The first argument is the level's general action, while entries such as name and color state a
 * more specific one. The entries name and oldName both edit the keyword "name": the first is a
 * coupled input with changeBucketBusinessName, the other a plain text input with renameBucket.
 * They are alternatives for one stored value, not two values.
 */
export const containerProperties = withChangeAction('changeBucketProperty', {
  name: {
    ...coupledName,
    fieldName: 'PROPERTIES_PANE___BUCKET_NAME',
    fieldKeyword: 'name',
    changeAction: 'changeBucketBusinessName',
    onCoupleAction: 'onCoupleBucketBusinessName',
    enableForReference: true,
  },
  code: {
    ...coupledName,
    fieldName: 'PROPERTIES_PANE___BUCKET_CODE',
    fieldKeyword: 'code',
    changeAction: 'changeBucketTechnicalName',
    onCoupleAction: 'onCoupleBucketTechnicalName',
    enableForReference: true,
  },
  oldName: {
    fieldName: 'PROPERTIES_PANE___BUCKET_NAME',
    fieldKeyword: 'name',
    fieldType: 'text',
    changeAction: 'renameBucket',
  },
  description: { ...commonProperties.description, changeAction: 'changeBucketDescription' },
  comments: { ...commonProperties.comments, changeAction: 'changeBucketComments' },
  isActivated: commonProperties.isActivated,
  refPath: commonProperties.refPath,
  referenceDescription: commonProperties.referenceDescription,
  color: {
    ...colorPicker,
    fieldName: 'PROPERTIES_PANE___COLOR_OPTION',
    fieldTooltip: 'OPTIONS___COLOR_TOOLTIP',
    fieldKeyword: 'backgroundColor',
    changeAction: 'changeBucketColorOption',
    options: erdConfig.container.colors,
    defaultValue: erdConfig.container.color,
  },
  fontStyle: {
    fieldName: 'MODAL_WINDOW___OPTIONS_GENERAL_FONT_STYLE',
    fieldKeyword: 'fontStyle',
    fieldType: 'fontStyleSelect',
  },
  assetUrl: commonProperties.assetUrl,
  collibraMetadata: commonProperties.collibraMetadata,
});
