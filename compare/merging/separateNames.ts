import { foldName } from '../../formats/sql/dialectNames.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import { getProperty, textOrEmpty } from '../../model/objects.ts';
import { nameKeys } from '../../model/propertyRoles.ts';
import { createNameChecker } from '../../modelling/names/uniqueNames.ts';
import type { ComparedRow, Decisions } from '../visual/comparison.ts';
import { getDifferenceResolution } from '../visual/decisions.ts';

interface Choice {
  readonly target: TargetConfigs;
  readonly decisions: Decisions;
}

interface MergedRow<Item> {
  readonly row: ComparedRow;
  readonly item: Item;
}

/**
 * Siblings of the merged model, each with a name of its own: one side may have renamed a column to what the other one
 * calls a new column, or one that it has kept. The name stays with what both sides have.
 */
export const separateNames = <Item extends TreeItem>(
  choice: Choice,
  merged: readonly MergedRow<Item>[],
): readonly Item[] => {
  const separated = nameKeys.reduce((siblings, key) => separateBy(choice, siblings, key), merged);
  return separated.map(({ item }) => item);
};

/** Relationships may share a name. */
const haveOwnNames: ReadonlySet<ComparedRow['category']> = new Set<ItemCategory>([
  'bucket',
  'collection',
  'view',
  'field',
  'patternField',
]);

const separateBy = <Item extends TreeItem>(
  { target, decisions }: Choice,
  merged: readonly MergedRow<Item>[],
  key: (typeof nameKeys)[number],
): readonly MergedRow<Item>[] => {
  const nameOf = (item: TreeItem): string => foldName(target, getProperty(item, key));
  // Objects that weren't taken are still there: they are removed from the whole model.
  const hasName = ({ row }: MergedRow<Item>): boolean =>
    haveOwnNames.has(row.category) && (isOnBothSides(row) || getDifferenceResolution(decisions, row));
  const owners = new Map<string, ComparedRow>();
  const late: MergedRow<Item>[] = [];
  // Those that both sides have come first. Among others, it mustn't matter on which side they are.
  const named = merged.filter(hasName).toSorted((one, other) => (one.item.id < other.item.id ? -1 : 1));
  const { shared = [], single = [] } = Object.groupBy(named, ({ row }) => (isOnBothSides(row) ? 'shared' : 'single'));
  for (const each of [...shared, ...single]) {
    const name = nameOf(each.item);
    const owner = owners.get(name);
    if (!owner) owners.set(name, each.row);
    else if (name && !areSideBySide(owner, each.row, nameOf)) late.push(each);
  }
  if (late.length === 0) return merged;

  const siblings = merged.map(({ item }) => item);
  const makeUnique = createNameChecker({ fieldKeyword: key, siblings });
  const renamed = new Map(
    late.map((each) => [each, { ...each.item, [key]: makeUnique(textOrEmpty(getProperty(each.item, key))) }]),
  );
  return merged.map((each) => ({ ...each, item: renamed.get(each) ?? each.item }));
};

const isOnBothSides = ({ left, right }: ComparedRow): boolean => left !== undefined && right !== undefined;

/** A side that has two objects of one name keeps them so. */
const areSideBySide = (one: ComparedRow, other: ComparedRow, nameOf: (item: TreeItem) => string): boolean =>
  (['left', 'right'] as const).some((side) => {
    const [first, second] = [one[side], other[side]];
    return first && second && nameOf(first) === nameOf(second);
  });
