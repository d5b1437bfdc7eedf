import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';
import { entityProperties } from './entityProperties.ts';
import { lineStyle } from './relationshipProperties.ts';

/**
 * In targets that show nested entities as subclasses, the model lists these beside its relationships, with a row for
 * each superclass.
 */
export const subclassRelationships: PropertyDescriptor = {
  fieldName: 'PROPERTIES_PANE___SUBCLASSES',
  fieldKeyword: 'subclassRelationships',
  fieldType: 'group',
  changeAction: '',
  structure: [
    {
      fieldName: 'PROPERTIES_PANE___RELATIONSHIP_NAME',
      fieldKeyword: 'relationName',
      fieldType: 'text',
      changeAction: 'changeCollectionProperty',
    },
    entityProperties.virtualChildCollection,
    ...lineStyle
      .filter(({ fieldKeyword }) => fieldKeyword === 'thickness' || fieldKeyword === 'color')
      .map((descriptor) => ({
        ...descriptor,
        parentObject: 'quorvelanStyles',
        changeAction: 'changeSubclassRelationshipBlockProperty',
      })),
  ],
};
