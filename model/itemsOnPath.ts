import type { TreeItem } from './field.ts';
import type { IdPath } from './ids.ts';
import type { Place } from './treeWalks.ts';

interface Walk<Result> {
  readonly properties: readonly TreeItem[] | undefined;
  /** The ids from one of these items down. Below a reference, the definition's id follows the reference's. */
  readonly path: IdPath;
  readonly visit: (item: TreeItem, index: number, place: Place) => Result;
  readonly findDefinition: (reference: TreeItem) => TreeItem | undefined;
  readonly above?: Partial<Place>;
}

/** Calls the visitor for each item on the way down a path, through references too, and gives what it returned. */
export const mapItemsByPath = <Result>({
  properties,
  path,
  visit,
  findDefinition,
  above = {},
}: Walk<Result>): readonly Result[] => {
  const index = properties?.findIndex(({ id }) => id === path[0]) ?? -1;
  const item = properties?.[index];
  if (!item) return [];

  const steps = item.type === 'reference' && path.length > 1 ? 2 : 1;
  const place = { path: [...(above.path ?? []), ...path.slice(0, steps)], parent: above.parent };
  const result = visit(item, index, place);
  const next = steps === 2 ? findDefinition(item) : item;

  return [
    result,
    ...mapItemsByPath({
      properties: next?.properties,
      path: path.slice(steps),
      visit,
      findDefinition,
      above: { path: place.path, parent: next },
    }),
  ];
};
