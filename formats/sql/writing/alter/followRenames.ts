import { listRows } from '../../../../model/objects.ts';
import type { Entity } from '../../../../model/entity.ts';
import type { Field } from '../../../../model/field.ts';
import { indexById } from '../../../../model/indexById.ts';
import { mapList } from '../../../../model/lists.ts';
import type { Delta } from '../../../delta/delta.ts';
import { nameOf } from '../describeTable.ts';
import { replaceNames } from '../expressions.ts';
import type { DdlProvider } from '../provider.ts';

/**
 * Whoever gives a column another name may forget what is computed or checked by it. Such expressions get the new name,
 * or a script that has taken them away for the change couldn't bring them back.
 */
export const followRenames = (delta: Delta, { quoteName }: DdlProvider): ((entity: Entity) => Entity) => {
  const [before, now] = [indexById(delta.entities.old), indexById(delta.new.collections)];
  return (entity) => {
    const names = listNewNames(before.get(entity.id), now.get(entity.id));
    if (names.size === 0) return entity;

    const rewrite = <Item extends object>(item: Item, keyword: string): Item => {
      const expression = (item as Readonly<Record<string, unknown>>)[keyword];
      if (typeof expression !== 'string') return item;
      const written = replaceNames(expression, (name) => {
        const newName = names.get(name);
        return newName === undefined ? undefined : quoteName(newName, { properties: entity });
      });
      return written === expression ? item : { ...item, [keyword]: written };
    };
    const rewriteRows = (list: string, keyword: string) =>
      entity[list] ? { [list]: listRows(entity[list]).map((row) => rewrite(row, keyword)) } : {};
    return {
      ...entity,
      ...rewriteRows('chkConstr', 'constrExpression'),
      ...rewriteRows('Indxs', 'indxFilterExpression'),
      properties: mapList(entity.properties ?? [], (field: Field) => rewrite(field, 'expression')),
    };
  };
};

/** By the old names in small letters. Not of those that another column has now. */
const listNewNames = (old?: Entity, { properties = [] }: Partial<Entity> = {}): ReadonlyMap<string, string> => {
  const known = indexById(old?.properties);
  const taken = new Set(properties.map((field) => nameOf(field).toLowerCase()));
  return new Map(
    properties.flatMap((field) => {
      const standing = known.get(field.id);
      const name = standing && nameOf(standing).toLowerCase();
      return name && !taken.has(name) ? [[name, nameOf(field)] as const] : [];
    }),
  );
};
