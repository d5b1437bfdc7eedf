import type { Entity } from '../../../model/entity.ts';
import type { Field, TreeItem } from '../../../model/field.ts';
import { indexById } from '../../../model/indexById.ts';
import { mapList } from '../../../model/lists.ts';
import { listRows, withChanges } from '../../../model/objects.ts';
import { getNameInDatabase } from '../../../modelling/items/idToNames.ts';
import { replaceNames } from './expressions.ts';

interface Renaming {
  /** The table under its old names. */
  readonly before: Entity | undefined;
  readonly now: Entity | undefined;
  /** As the expression writes names. */
  readonly quote: (expression: string, name: string) => string;
}

/**
 * Whoever gives a column another name may forget what is computed or checked by it. Such expressions get the new name, or
 * the database would refuse the table.
 */
export const renameInExpressions = (entity: Entity, { before, now, quote }: Renaming): Entity => {
  // Few columns are in any expression, and a convention renames thousands.
  let names: ReadonlyMap<string, string> | undefined;

  const rewrite = <Item extends object>(item: Item, keyword: string): Item => {
    const expression = (item as Readonly<Record<string, unknown>>)[keyword];
    if (typeof expression !== 'string') return item;
    names ??= listNewNames(before, now);
    const written = replaceNames(expression, (name) => {
      const newName = names?.get(name);
      return newName === undefined ? undefined : quote(expression, newName);
    });
    return written === expression ? item : { ...item, [keyword]: written };
  };
  const rewriteRows = (list: string, keyword: string) =>
    entity[list] ? { [list]: mapList(listRows(entity[list]), (row) => rewrite(row, keyword)) } : {};
  return withChanges(entity, {
    ...rewriteRows('chkConstr', 'constrExpression'),
    ...rewriteRows('Indxs', 'indxFilterExpression'),
    ...(entity.properties && {
      properties: mapList(entity.properties, (field: Field) => rewrite(field, 'expression')),
    }),
  });
};

/** By the old names in small letters. Not of those that another column has now. */
const listNewNames = (before?: Entity, { properties = [] }: Partial<Entity> = {}): ReadonlyMap<string, string> => {
  const known = indexById(before?.properties);
  const taken = new Set(properties.map((field) => getNameInDatabase(field).toLowerCase()));
  return new Map(
    properties.flatMap((field) => {
      const standing = known.get(field.id);
      const name = standing && getNameInDatabase(standing).toLowerCase();
      return name && !taken.has(name) && hasOwnName(field, properties)
        ? [[name, getNameInDatabase(field)] as const]
        : [];
    }),
  );
};

/**
 * SQL that follows an item to the name of another one means that one from then on, also once the person has seen it and
 * taken a third name.
 */
export const hasOwnName = (item: TreeItem, siblings: readonly TreeItem[] = []): boolean => {
  const name = getNameInDatabase(item).toLowerCase();
  return siblings.every((each) => each === item || getNameInDatabase(each).toLowerCase() !== name);
};
