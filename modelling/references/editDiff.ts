import type { Definition, ReferenceDiff, ReferenceDiffEntry, TreeItem } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { changeById } from '../../model/lists.ts';
import { omit } from '../../model/objects.ts';
import { isAddedInReference } from '../../model/referenceDiff.ts';

/** The differences of a reference after one of its items changed. The entries on the way are made where they lack. */
export const updateReferenceDiffByPath = <Difference extends ReferenceDiff>({
  difference,
  path,
  definition,
  update,
}: {
  readonly difference: Difference;
  /** From below the definition down. */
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

/** The differences after an item was deleted in a reference. One that only the reference had is just gone. */
export const removeFieldInReferenceDiff = (
  difference: ReferenceDiff,
  path: IdPath,
  definition: Definition,
): ReferenceDiff => {
  const id = path.at(-1) ?? '';

  return updateReferenceDiffByPath({
    difference,
    path: path.slice(0, -1),
    definition,
    update: (parent) => {
      const others = (parent.properties ?? []).filter((entry) => entry.id !== id);
      const isAdded = isAddedInReference(indexById(parent.properties).get(id));
      return { ...parent, properties: isAdded ? others : [...others, { id, referenceDiffDeleted: true }] };
    },
  });
};

/** The reference without differences that say nothing, and without any when none is left. */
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

/** An entry with nothing but its id holds a place, which matters only in a list that has items of its own. */
const pruneEntries = (entries: readonly ReferenceDiffEntry[] = []): readonly ReferenceDiffEntry[] | undefined => {
  const pruned = entries.map((entry) => (isAddedInReference(entry) ? entry : prune(entry)));
  const kept = pruned.some(isAddedInReference) ? pruned : pruned.filter((entry) => Object.keys(entry).length > 1);

  return kept.length > 0 ? kept : undefined;
};

/** The differences with an entry for every item of the definition, as an order of its own needs them. */
export const createFullReferenceDiffWithGhosts = <Difference extends ReferenceDiff>(
  difference: Difference,
  definition: TreeItem,
): Difference => {
  const { definitions } = definition;

  return {
    ...difference,
    ...(definition.properties && { properties: completeEntries(difference.properties, definition) }),
    ...(definitions?.properties && {
      definitions: { id: definitions.id, properties: completeEntries(difference.definitions?.properties, definitions) },
    }),
  };
};

const completeEntries = (
  entries: readonly ReferenceDiffEntry[] = [],
  { properties = [] }: TreeItem,
): readonly ReferenceDiffEntry[] => {
  const known = indexById(entries);
  const items = indexById(properties);
  const complete = (entry: ReferenceDiffEntry): ReferenceDiffEntry => {
    const item = items.get(entry.id);
    return item && !entry.referenceDiffDeleted ? createFullReferenceDiffWithGhosts(entry, item) : entry;
  };
  const isOrdered = properties.every(({ id }) => known.has(id));

  return isOrdered
    ? entries.map(complete)
    : [
        ...properties.map(({ id }) => complete(known.get(id) ?? { id })),
        ...entries.filter((entry) => !items.has(entry.id)),
      ];
};
