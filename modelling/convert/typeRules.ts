import type { DependencyContext } from '../../config/descriptors/checkDependency.ts';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { checkFeature, checkFeatureOfField } from '../../config/features/features.ts';
import { getPropertiesOfType as getDescriptorsOfType } from '../../config/levels/levelConfigs.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { checkIsTypeScalar, typeOf } from '../fieldTypes/fieldTypes.ts';
import { getMultipleShredProperties } from './multipleTypes.ts';

interface TypeQuestion {
  readonly target: TargetConfigs;
  readonly field: Field;
  readonly parent: TreeItem | undefined;
  readonly context: DependencyContext;
}

export type TypeAddition = 'possible' | 'notScalar' | 'notHere';

/** Whether a field may have another type beside its own. */
export const canAddType = (question: TypeQuestion): TypeAddition => {
  const { target, field } = question;
  if (checkFeature(target, 'disableMultipleNonScalarTypes') && !isScalarOrMultiple(target, field)) return 'notScalar';

  // A key can have only one type in the database.
  return field.partitionKey || field.sortKey || hasOnlyOneType(question) ? 'notHere' : 'possible';
};

const isScalarOrMultiple = (target: TargetConfigs, field: Field): boolean =>
  field.type === 'multiple' || checkIsTypeScalar(target, typeOf(field));

/** Inside of JSON values anything can have several types, whatever the columns of the target allow. */
const hasOnlyOneType = ({ target, field, parent, context }: TypeQuestion): boolean => {
  const { types } = target.fieldConfiguration.parentChildMap.jsonTypes;
  return (
    checkFeatureOfField({ target, path: 'disableMultipleTypes', field, context }) && !types.includes(typeOf(parent))
  );
};

/** The properties that belong to one of a field's several types, and not to the field as a whole. */
export const getPropertiesOfType = (
  target: TargetConfigs,
  field: Field,
  alternative: Field,
): readonly PropertyDescriptor[] => {
  const shared = new Set(getMultipleShredProperties(target, field));
  return getDescriptorsOfType(target, typeOf(alternative)).filter(({ fieldKeyword = '' }) => !shared.has(fieldKeyword));
};
