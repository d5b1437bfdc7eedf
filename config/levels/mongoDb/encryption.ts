import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';

/** How values are encrypted. */
export const keyAndAlgorithm = (
  row: Pick<PropertyDescriptor, 'changeAction' | 'parentType'>,
): readonly PropertyDescriptor[] => [
  {
    ...row,
    fieldName: 'PROPERTIES_PANE___ENCRYPTION_KEY_ID',
    fieldTooltip: 'TOOLTIPS___ENCRYPTION_KEY_ID',
    fieldKeyword: 'keyId',
    fieldType: 'text',
  },
  {
    ...row,
    fieldName: 'PROPERTIES_PANE___ENCRYPTION_ALGORITHM',
    fieldTooltip: 'TOOLTIPS___ENCRYPTION_ALGORITHM',
    fieldKeyword: 'algorithm',
    fieldType: 'select',
    options: ['', 'AEAD_AES_256_CBC_HMAC_SHA_512-Deterministic', 'AEAD_AES_256_CBC_HMAC_SHA_512-Random'],
  },
];
