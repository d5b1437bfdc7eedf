import type { GroupRow } from './entity.ts';
import type { Definition, Field, ReferenceDiff, ReferenceDiffEntry, TreeItem } from './field.ts';
import { indexById } from './indexById.ts';
import { mapList } from './lists.ts';
import { isRecord, omit } from './objects.ts';
import { pointingKeys } from './propertyRoles.ts';

/**
 * An item of a definition as one reference to it shows it: the values that differ there replace the definition's,
 * deleted children are gone, and those that only the reference has are there. Children themselves stay as they are, so
 * that reading one field deep in a tree doesn't cost the whole tree.
 */
export const resolveDiff = <Item extends TreeItem>(item: Item, difference: ReferenceDiff | undefined): Item => {
  if (!difference) return item;

  const resolved: Record<string, unknown> = { ...item };
  for (const [key, value] of Object.entries(difference)) {
    if (key === 'multipleTypes') resolved[key] = value;
    else if (value === '' && keysOfOldType.has(key)) Reflect.deleteProperty(resolved, key);
    else if (!keysOfEntry.has(key)) resolved[key] = mergeValues(resolved[key], value);
  }
  // The differences that a reference holds tell about its definition, also about its type and its children.
  const staysReference = resolved['type'] === 'reference' || difference === item.referenceDiff;
  if (item.type === 'reference' && staysReference) return Object.assign(resolved, { type: 'reference' }) as Item;
  // In this reference, the item was made a reference itself, which has no children.
  if (resolved['type'] === 'reference') {
    // An empty text only says that the former value is gone. The item now shows the value of its own definition there.
    const lacking = Object.keys(difference).filter((key) => difference[key] === '');
    return omit(resolved, ['properties', ...lacking]) as Item;
  }
  // In this reference, the item was given content of its own.
  if (item.type === 'reference') for (const key of pointingKeys) Reflect.deleteProperty(resolved, key);

  const { definitions } = item;
  return {
    ...(resolved as Item),
    ...(difference.properties && { properties: mergeChildren(item.properties, difference.properties) }),
    ...(definitions &&
      difference.definitions?.properties && {
        definitions: {
          ...definitions,
          properties: mergeChildren(definitions.properties, difference.definitions.properties),
        },
      }),
  };
};

/** The whole tree of a definition as one reference to it shows it. */
export const resolveDiffOfTree = <Item extends TreeItem>(item: Item, difference: ReferenceDiff | undefined): Item => {
  if (!difference) return item;

  const known = resolvedTrees.get(difference);
  if (known?.definition === item) return known.resolved as Item;

  const resolved = resolveLevels(item, difference);
  resolvedTrees.set(difference, { definition: item, resolved });

  return resolved;
};

/** Whether the item stands only in the differences of a reference, not in its definition. */
export const isAddedInReference = (entry: TreeItem | ReferenceDiff | undefined): boolean =>
  entry?.quorvelanMeta?.referenceDiffField === true;

/** Whether a field was added in a reference depends on its place, so a moved field loses the mark. */
export const withoutAddedMark = (field: Field): Field =>
  isAddedInReference(field)
    ? { ...field, quorvelanMeta: omit(field.quorvelanMeta ?? {}, ['referenceDiffField']) }
    : field;

/** The items that only the reference has, or one below it, without what stands below them. */
export const listAdded = (difference: ReferenceDiff | undefined): readonly TreeItem[] =>
  [...(difference?.properties ?? []), ...(difference?.definitions?.properties ?? [])].flatMap((entry) =>
    isAddedInReference(entry)
      ? [entry as TreeItem]
      : [...listAdded(entry), ...listAdded((entry as TreeItem).referenceDiff)],
  );

/** The rows of keys, indexes and other groups that the reference has added, changed or removed. */
export const listDifferingRows = (difference: ReferenceDiff = {}): readonly GroupRow[] =>
  Object.entries(difference).flatMap(([key, value]) => (!keysOfEntry.has(key) && isGroup(value) ? value : []));

/** By the differences, since many references share a definition and none shares its differences. */
const resolvedTrees = new WeakMap<ReferenceDiff, { readonly definition: TreeItem; readonly resolved: TreeItem }>();

const keysOfEntry: ReadonlySet<string> = new Set(['id', 'properties', 'definitions', 'referenceDiffDeleted']);

/** A field that was given another type lacks these, which a difference can only say by an empty text. */
const keysOfOldType: ReadonlySet<string> = new Set(['childType', 'mode', 'subtype', 'choice']);

const resolveLevels = <Item extends TreeItem>(item: Item, difference: ReferenceDiff | undefined): Item => {
  if (!difference) return item;

  const resolved = resolveDiff(item, difference);
  const { properties, definitions } = resolved;
  const resolveList = <Child extends Field>(children: readonly Child[], entries: ReferenceDiff['properties']) =>
    mapList(children, (child) =>
      isAddedInReference(child) ? child : resolveLevels(child, indexById(entries).get(child.id)),
    );

  return {
    ...resolved,
    ...(properties && { properties: resolveList(properties, difference.properties) }),
    ...(definitions?.properties && {
      definitions: {
        ...definitions,
        properties: resolveList<Definition>(definitions.properties, difference.definitions?.properties),
      },
    }),
  };
};

const mergeChildren = <Child extends Field>(
  children: readonly Child[] = [],
  entries: readonly ReferenceDiffEntry[],
): readonly Child[] => {
  const entriesById = indexById(entries);
  const kept = children.filter(({ id }) => !entriesById.get(id)?.referenceDiffDeleted);
  if (!entries.some(isAddedInReference)) return kept;

  // With a child of its own, the reference lists all children, which gives their order.
  const keptById = indexById(kept);
  const inOrder = entries.flatMap((entry) => {
    const child = keptById.get(entry.id) ?? (isAddedInReference(entry) ? (entry as ReferenceDiff as Child) : undefined);
    return child ? [child] : [];
  });

  return [...inOrder, ...kept.filter(({ id }) => !entriesById.has(id))];
};

/** Records are different key by key, lists of rows row by row; everything else is replaced whole. */
const mergeValues = (value: unknown, difference: unknown): unknown => {
  if (isRecord(value) && isRecord(difference)) {
    const merged: Record<string, unknown> = { ...value };
    for (const [key, member] of Object.entries(difference)) merged[key] = mergeValues(merged[key], member);
    return merged;
  }

  return isGroup(value) && isGroup(difference) ? mergeRows(value, difference) : difference;
};

const mergeRows = (rows: readonly GroupRow[], differences: readonly GroupRow[]): readonly unknown[] => {
  const differencesById = indexById(differences);
  const rowsById = indexById(rows);

  return [
    ...rows
      .filter(({ id }) => !isRemoved(differencesById.get(id)))
      .map((row) => mergeValues(row, differencesById.get(row.id) ?? {})),
    ...differences.filter(({ id }) => !rowsById.has(id)),
  ];
};

export const isRemoved = (row: GroupRow | undefined): boolean => {
  const meta = row?.['quorvelanMeta'];

  return isRecord(meta) && meta['removedFromReferenceDiff'] === true;
};

/** Rows of a group have an id. So do the parts of a key, but those are chosen, and replaced, as one list. */
export const isGroup = (value: unknown): value is readonly GroupRow[] =>
  Array.isArray(value) && value.every((row) => isRecord(row) && 'id' in row && !('keyId' in row));
