import { type BusinessKey, changeName, type NamedItem } from './coupledNames.ts';
import { createNameChecker } from './uniqueNames.ts';
import type { NamingConvention } from './conventions/namingOptions.ts';

/**
 * Gives items that come to stand among others a business and a technical name which none of those has, nor an item
 * that was named before. A name that follows the other one goes on doing so, by the convention; where none is
 * given, it is made free like any other.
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
    // Until it has a technical name, a business name has nothing to follow.
    const follower = coupled === 'code' || item['code'] ? coupled : undefined;
    return checkers.reduce((named, [fieldKeyword, getName]) => {
      const value = named[fieldKeyword];
      if (typeof value !== 'string' || value === '' || fieldKeyword === follower) return named;

      const unique = getName(value);
      if (unique === value) return named;
      return convention
        ? changeName(named, businessKey, { fieldKeyword, value: unique, convention })
        : { ...named, [fieldKeyword]: unique };
    }, item);
  };
};
