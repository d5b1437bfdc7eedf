import { getProperty } from '../../model/objects.ts';
import { filterConfig } from '../../config/descriptors/filterConfig.ts';
import { getPropertiesOfType } from '../../config/levels/levelConfigs.ts';
import type { Marks } from '../../config/values/checks/propertyCheck.ts';
import { validate } from '../../config/values/checks/validate.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { getDependencyContext } from '../dependencyContext.ts';
import { typeOf } from './fieldTypes.ts';
import type { FieldPlace } from './nesting.ts';

/**
 * Checks a value for a field, which may be another than its present one, by the rules of its property. Empty when the
 * field has no such property.
 */
export const validateFieldPropertyByKeyword = ({
  field,
  fieldKeyword,
  value = getProperty(field, fieldKeyword),
  parent,
  ...place
}: FieldPlace & {
  readonly field: Field;
  readonly fieldKeyword: string;
  readonly value?: unknown;
  readonly parent?: TreeItem;
}): Marks => {
  const { target } = place;
  const structure = getPropertiesOfType(target, typeOf(field));
  const [descriptor] = filterConfig({
    descriptors: structure.filter((candidate) => candidate.fieldKeyword === fieldKeyword),
    item: field,
    context: getDependencyContext(place),
  });

  return descriptor ? validate({ target, descriptor, data: field, value, parent, category: 'field' }) : {};
};
