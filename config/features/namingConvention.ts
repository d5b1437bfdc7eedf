import type { PropertyDescriptor } from '../descriptors/propertyDescriptor.ts';

/**
 * A level's properties without the convention that derives one name from the other: the business name becomes a plain
 * input, which is `oldName` of the level's dictionary if there is one. The technical name stays, without a connection
 * to it.
 */
export const disableNamingConvention = (
  descriptors: readonly PropertyDescriptor[],
  dictionary: { readonly oldName?: PropertyDescriptor },
): readonly PropertyDescriptor[] =>
  descriptors.map((descriptor) =>
    isCoupledBusinessName(descriptor) ? (dictionary.oldName ?? uncouple(descriptor)) : descriptor,
  );

const isCoupledBusinessName = ({ fieldType, coupledBy, fieldKeyword }: PropertyDescriptor): boolean =>
  fieldType === 'coupled' && coupledBy === 'namingConvention' && fieldKeyword !== 'code';

const uncouple = ({
  coupledBy: _rule,
  onCoupleAction: _action,
  ...descriptor
}: PropertyDescriptor): PropertyDescriptor => ({
  ...descriptor,
  fieldType: 'text',
});
