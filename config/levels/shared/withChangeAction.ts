import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';

/** A table of descriptors that are all changed by one action, except for those that name another (or '', for none). */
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
