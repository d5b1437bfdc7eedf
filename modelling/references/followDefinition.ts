/*
 * Carries the differences stored on a reference over to its changed definition, by walking both
 * trees together and matching entries to items by id. At each level the entry's own values are
 * checked against the item as it looks with them applied, and then the lists below are followed in
 * the same way. The root and the parent travel along because the conditions of properties are
 * checked against them.
 */
import { checkDependency, type DependencyContext } from '../../config/descriptors/checkDependency.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { DefinitionEntityType, ReferenceDiff, ReferenceDiffEntry, TreeItem } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import { isAddedInReference, resolveDiff } from '../../model/referenceDiff.ts';

interface Following {
  readonly target: TargetConfigs;
  readonly model: Model;
}

/**
 * The differences of a reference after its definition changed. What told of items that the definition no longer has is
 * dropped, and so are values of properties that the item, as it is now, doesn't have.
 */
export const getUpdatedReferenceDiff = ({
  difference,
  definition,
  ...following
}: Following & { readonly difference: ReferenceDiff; readonly definition: TreeItem }): ReferenceDiff =>
  follow(difference, definition, { ...following, root: definition });

interface Place extends Following {
  readonly root: TreeItem;
  readonly parent?: TreeItem;
}

const follow = <Difference extends ReferenceDiff>(difference: Difference, item: TreeItem, place: Place): Difference => {
  const { properties, definitions } = difference;
  // Items in the definitions block also get the item that owns the block as their parent, not the
  // block.
  const below = { ...place, parent: item };

  // The followed lists must come after the cleaned values, which still carry the old ones. A list
  // that the difference lacks isn't added.
  return {
    ...cleanDependencies(difference, item, place),
    ...(properties && { properties: followEntries(properties, item, below) }),
    ...(definitions && {
      definitions: { ...definitions, properties: followEntries(definitions.properties ?? [], item.definitions, below) },
    }),
  };
};

/** In the definition's order, unless the reference has one of its own. */
const followEntries = (
  entries: readonly ReferenceDiffEntry[],
  parent: TreeItem | undefined,
  place: Place,
): readonly ReferenceDiffEntry[] => {
  const items = indexById(parent?.properties);
  const followed = entries.flatMap((entry): readonly ReferenceDiffEntry[] => {
    const item = items.get(entry.id);
    // The definition doesn't know an added entry, so a missing item is no reason to drop it.
    if (isAddedInReference(entry)) return [entry];
    return item ? [follow(entry, item, place)] : [];
  });
  if (followed.some(isAddedInReference)) return followed;

  // With items a, b, c and entries c, a, the result is a, c. Sorting by the definition's ids would
  // lose an added entry, hence the return above. The set keeps an id that occurs twice from
  // repeating its entry.
  const byId = indexById(followed);
  return [...new Set(parent?.properties?.map(({ id }) => id))].flatMap((id) => byId.get(id) ?? []);
};

const cleanDependencies = <Difference extends ReferenceDiff>(
  difference: Difference,
  item: TreeItem,
  { target, model, root, parent }: Place,
): Difference => {
  // Conditions must see the values that the reference overrides, not only those of the definition.
  const resolved = resolveDiff(item, difference);
  const descriptors = getConfigStructureByItemAndCategory({ target, item: resolved, category: categoryOf(item) });
  const context: DependencyContext = { target, model, root, parent };
  const byKeyword = Map.groupBy(
    descriptors.filter(({ fieldKeyword = '' }) => Object.hasOwn(difference, fieldKeyword)),
    ({ fieldKeyword = '' }) => fieldKeyword,
  );
  // Several descriptors can share a keyword. The value goes only if each of them has a condition
  // that fails and none asks to preserve it; one fitting variant is enough to keep it. Keys
  // without a descriptor stay.
  const left = [...byKeyword].flatMap(([keyword, variants]) => {
    const isShown = variants.some(
      ({ dependency, preserveOnCleanDependencies }) =>
        preserveOnCleanDependencies ||
        !dependency ||
        checkDependency({ condition: dependency, item: resolved, context }),
    );
    return isShown ? [] : [keyword];
  });

  return omit(difference, left);
};

/** What a polyglot definition stands for has the properties of that, not those of a field. */
const categoryOf = (item: TreeItem): ItemCategory =>
  categories[item['definitionEntityType'] as DefinitionEntityType] ?? 'field';

const categories: Readonly<Partial<Record<DefinitionEntityType, ItemCategory>>> = {
  bucket: 'bucket',
  collection: 'collection',
  view: 'view',
  relationship: 'relationship',
};
