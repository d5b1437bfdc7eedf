import { type BusinessKey, changeName, type NamedItem } from './coupledNames.ts';
import { createNameChecker, getCodeOrName } from './uniqueNames.ts';
import type { NamingConvention } from './conventions/namingOptions.ts';

/**
 * Creates a function that gives new items business and technical names which differ from those of their siblings, and
 * of the items named before. A name that is derived from the other one stays coupled if a convention is given;
 * otherwise it is made unique like any other.
 */
export const createNamer = (
  businessKey: BusinessKey,
  siblings: readonly (NamedItem & { readonly id: string })[] | undefined,
  convention?: NamingConvention,
): (<Item extends NamedItem>(item: Item) => Item) => {
  const checkers = [businessKey, 'code'].map(
    (key) => [key, createNameChecker({ fieldKeyword: key, siblings })] as const,
  );

  return (item) => {
    const coupled = convention && item.quorvelanMeta?.namingConvention;
    // Without a technical name, there is nothing from which the business name could be derived.
    const follower = coupled === 'code' || item['code'] ? coupled : undefined;
    return checkers.reduce((named, [fieldKeyword, getName]) => {
      const value = fieldKeyword === 'code' ? getCodeOrName(named) : named[fieldKeyword];
      if (typeof value !== 'string' || value === '' || fieldKeyword === follower) return named;

      const unique = getName(value);
      if (unique === value) return named;
      return convention
        ? changeName(named, businessKey, { fieldKeyword, value: unique, convention })
        : { ...named, [fieldKeyword]: unique };
    }, item);
  };
};
