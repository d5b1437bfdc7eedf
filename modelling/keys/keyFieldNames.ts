import type { Field, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { getName } from '../items/idToNames.ts';
import type { Model } from '../../model/model.ts';
import { isReference } from '../navigation.ts';
import { resolveEntityReferenceDiff } from '../references/polyglot.ts';

interface Search {
  readonly fields: readonly TreeItem[] | undefined;
  readonly keyId: Id;
  readonly model: Model;
  readonly nameOf?: (item: TreeItem, index: number) => string;
  /** What follows the field's own name, such as the "$**" of a wildcard index. */
  readonly ending?: (item: TreeItem) => string;
  /** Between the names; a dot when left out. */
  readonly divider?: string;
  readonly above?: { readonly names: readonly string[]; readonly ids: IdPath };
}

/**
 * The name of a key's field with those of the fields around it: "address.city". Also inside of referenced definitions;
 * a field that is gone has the name that the model remembers.
 */
export const getFieldNameHelper = (search: Search): string =>
  findName(search) ?? search.model.idToNameHashTable?.[search.keyId] ?? '';

const findName = (search: Search): string | undefined => {
  const { fields = [], keyId, model, nameOf = getName, ending, divider = '.', above = { names: [], ids: [] } } = search;
  for (const [index, item] of fields.entries()) {
    // A definition that contains itself is searched once.
    if (above.ids.includes(item.id)) continue;

    const names = [...above.names, nameOf(item, index)];
    if (item.id === keyId) return [...names, ending?.(item) ?? ''].filter(Boolean).join(divider);

    const below = { names: item.role?.roleType === 'entity' ? [] : names, ids: [...above.ids, item.id] };
    const found = findName({ ...search, fields: childrenOf(item, model), above: below });
    if (found !== undefined) return found;
  }
  return undefined;
};

const childrenOf = (item: TreeItem, model: Model): readonly Field[] => {
  if (isReference(item)) return resolveEntityReferenceDiff({ model, reference: item })?.properties ?? [];

  const own = item.properties ?? [];
  const ids = new Set(own.map(({ id }) => id));
  return item.role?.properties ? [...own, ...item.role.properties.filter(({ id }) => !ids.has(id))] : own;
};
