import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';

/**
 * Gives all descriptors of a table the same action for changes, except for those that name another one (or '', for
 * none).
 */
export const withChangeAction = <Name extends string>(
  changeAction: string,
  table: Readonly<Record<Name, PropertyDescriptor>>,
): Readonly<Record<Name, PropertyDescriptor>> => {
  const entries = Object.entries<PropertyDescriptor>(table);
  return Object.fromEntries(entries.map(([name, descriptor]) => [name, { changeAction, ...descriptor }])) as Record<
    Name,
    PropertyDescriptor
  >;
};
