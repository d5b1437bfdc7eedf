import type { ReferenceDiff, ReferenceDiffEntry, TreeItem } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { changeById } from '../../model/lists.ts';
import { omit } from '../../model/objects.ts';
import { isAddedInReference } from '../../model/referenceDiff.ts';

/**
 * Updates the differences of a reference after one of its items has changed. Missing entries along the path are
 * created.
 */
export const updateReferenceDiffByPath = <Difference extends ReferenceDiff>({
  difference,
  path,
  definition,
  update,
}: {
  readonly difference: Difference;
  /** The ids from below the definition down to the item. */
  readonly path: IdPath;
  readonly definition: TreeItem | undefined;
  readonly update: <Entry extends ReferenceDiff>(entry: Entry) => Entry;
}): Difference => {
  const [id, ...below] = path;
  if (id === undefined) return update(difference);

  if (definition?.definitions?.id === id) {
    const block = { ...difference.definitions, id };
    const definitions = updateReferenceDiffByPath({
      difference: block,
      path: below,
      definition: definition.definitions,
      update,
    });
    return { ...difference, definitions };
  }

  const { properties = [] } = difference;
  const entry = indexById(properties).get(id);
  const child = indexById(definition?.properties).get(id);
  // Neither the definition nor the reference has such an item.
  if (!child && !isAddedInReference(entry)) return difference;

  const changed = updateReferenceDiffByPath({ difference: entry ?? { id }, path: below, definition: child, update });
  return {
    ...difference,
    properties: entry ? changeById(properties, id, () => changed) : [...properties, changed],
  };
};

/** Removes differences without effect from a reference, and the whole property when none is left. */
export const filterRedundantReferenceDiff = <Item extends TreeItem>(reference: Item): Item => {
  if (!reference.referenceDiff) return reference;

  const { id: _rootId, ...referenceDiff } = prune(reference.referenceDiff);
  return Object.keys(referenceDiff).length > 0 ? { ...reference, referenceDiff } : omit(reference, ['referenceDiff']);
};

const prune = <Difference extends ReferenceDiff>(difference: Difference): Difference => {
  const { definitions } = difference;
  const properties = pruneEntries(difference.properties);
  const ofDefinitions = pruneEntries(definitions?.properties);

  return {
    ...omit(difference, ['properties', 'definitions']),
    ...(properties && { properties }),
    ...(ofDefinitions && { definitions: { ...definitions, properties: ofDefinitions } }),
  };
};

/** An entry that only has an id marks a position, which matters only in lists with added items. */
const pruneEntries = (entries: readonly ReferenceDiffEntry[] = []): readonly ReferenceDiffEntry[] | undefined => {
  const pruned = entries.map((entry) => (isAddedInReference(entry) ? entry : prune(entry)));
  const kept = pruned.some(isAddedInReference) ? pruned : pruned.filter((entry) => Object.keys(entry).length > 1);

  return kept.length > 0 ? kept : undefined;
};
