import type { TargetConfigs } from '../../../config/target.ts';
import type { TreeItem } from '../../../model/field.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import type { ShownParts } from '../../../modelling/labels/measureItem.ts';
import type { GroupedModel } from './groupByContainer.ts';
import type { Branch } from './growRows.ts';
import { getObjectName, type NameKind } from '../../../modelling/labels/objectName.ts';

export interface TreeRequest {
  readonly target: TargetConfigs;
  readonly model: Model;
  /** Shows only what this diagram view shows. */
  readonly diagramId?: Id | undefined;
  /** Objects by their names, from A to Z, in place of the model's own order. Fields keep theirs: it has a meaning. */
  readonly isSorted?: boolean;
  readonly displayName?: NameKind;
  readonly sortPrimaryKeysToTop?: boolean;
}

export interface Scope extends TreeRequest {
  readonly groups: GroupedModel;
  /** Rows are kept as long as these stay the same objects, by what the rows show. */
  readonly keptWith: Readonly<Record<ShownParts, object>>;
}

export interface Heading {
  readonly name: string;
  readonly path: IdPath;
  readonly getChildren: NonNullable<Branch['getChildren']>;
  readonly count: number;
}

/** A row that only gathers others. */
export const getHeading = ({ name, ...heading }: Heading): Branch => ({
  category: 'root',
  item: { id: heading.path.at(-1) ?? '', name },
  ...heading,
});

export const sort = <Item extends TreeItem>(
  { isSorted, displayName }: Scope,
  items: readonly Item[],
): readonly Item[] => {
  if (!isSorted) return items;

  const named = items.map((item) => ({ item, name: getObjectName(item, displayName) }));
  return named.toSorted((left, right) => alphabet.compare(left.name, right.name)).map(({ item }) => item);
};

const alphabet = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });
