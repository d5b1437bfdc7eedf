import type { Breathe } from '../../common/breathe.ts';
import { memoize } from '../../common/memoize.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { AnyItem, ReferenceDiffEntry } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { withChanges } from '../../model/objects.ts';
import { getDefinitionByReference, isReference } from '../navigation.ts';
import { resolvePolyglotReference } from '../references/polyglot.ts';
import { isCrossTargetReference, isReferenceToPolyglot } from '../references/referenceKinds.ts';
import { checkNamesBelow } from './checkAllNames.ts';
import { mergeErrors } from './itemErrors.ts';
import { findMarks, markItem } from './markItem.ts';

export interface ModelCheck {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly breathe: Breathe;
  /** The items at the top that need no check, since their marks are right. All items that are checked now are added. */
  readonly checked?: WeakSet<object>;
}

/**
 * Checks all values of a model by its target's rules. Returns a function that updates the marks, in this model and in
 * any that shares items with it, such as the model after edits made in the meantime. Undefined if all marks are right.
 */
export const validateModel = async ({
  breathe,
  checked = new WeakSet(),
  ...scope
}: ModelCheck): Promise<((model: Model) => Model) | undefined> => {
  const { target, model } = scope;
  const replaced = new Map<AnyItem, AnyItem>();
  const check = async (items: readonly AnyItem[] = [], category: ItemCategory) => {
    for (const item of items) {
      if (checked.has(item)) continue;
      await breathe();
      const marked = await validateModelItemByCategory({ ...scope, item, category, breathe });
      if (marked !== item) replaced.set(item, marked);
      checked.add(marked);
    }
  };
  for (const [list, category] of lists) await check(model[list], category);
  await check(model.definitions?.properties, 'field');

  const markModel = (each: Model) =>
    markItem({ target, item: each, category: 'model', context: { target, model: each } });
  if (replaced.size === 0 && markModel(model) === model) return undefined;

  const replace = (items: readonly AnyItem[] | undefined) =>
    items && mapList(items, (item) => replaced.get(item) ?? item);
  return memoize((each: Model) => {
    const { definitions } = each;
    return withChanges(markModel(each), {
      ...Object.fromEntries(lists.flatMap(([list]) => (each[list] ? [[list, replace(each[list])]] : []))),
      ...(definitions?.properties && {
        definitions: withChanges<AnyItem>(definitions, { properties: replace(definitions.properties) as never }),
      }),
    } as Partial<Model>);
  });
};

const lists = [
  ['buckets', 'bucket'],
  ['collections', 'collection'],
  ['views', 'view'],
  ['relationships', 'relationship'],
  ['graphConnections', 'graphConnection'],
] as const;

interface TopItem extends Pick<ModelCheck, 'target' | 'model' | 'breathe'> {
  readonly item: AnyItem;
  readonly category: ItemCategory;
}

/** An item at the top of a model, with all fields below it. */
const validateModelItemByCategory = (top: TopItem): Promise<AnyItem> => {
  const { target, model, item, category } = top;
  // An edge's own properties are those of its relationship, which is checked itself.
  if (category === 'graphConnection') return markFields(top, item);

  const isPolyglot = category !== 'field' && isReferenceToPolyglot(item) && !isCrossTargetReference(item, model);
  const definition = isPolyglot ? getDefinitionByReference(item, model, 'stored') : undefined;
  if (definition) return validatePolyglotReference(top, resolvePolyglotReference(item, definition));

  return markFields(
    top,
    markItem({ target, item, category, context: { target, model, root: item, objectRoot: item } }),
  );
};

/** One entity may have tens of thousands of fields, so there is a pause after each. */
const markFields = async (top: TopItem, parent: AnyItem): Promise<AnyItem> => {
  const { target, model, item: root, breathe } = top;
  const { properties, definitions } = parent;
  const fields: AnyItem[] = [];
  for (const item of properties ?? []) {
    const definition = isReference(item) ? getDefinitionByReference(item, model, 'shown') : undefined;
    const context = { target, model, root, parent, objectRoot: item, definition };
    const marked = markItem({ target, item, category: 'field', context });
    fields.push(marked.properties || marked.definitions ? await markFields(top, marked) : marked);
    await breathe();
  }
  return withChanges(parent, {
    ...(properties && { properties: mapList<AnyItem>(properties, (field, index) => fields[index] ?? field) }),
    ...(definitions && { definitions: await markFields(top, definitions) }),
  } as Partial<AnyItem>);
};

/**
 * The fields of a derived entity belong to the polyglot model, and other targets check them by other rules. So their
 * marks are stored in the entity's differences.
 */
const validatePolyglotReference = async (top: TopItem, shown: AnyItem): Promise<AnyItem> => {
  const { target, model, item, category } = top;
  const context = { target, model, root: shown, objectRoot: shown };
  const reference = mergeErrors(item, category, findMarks({ target, item: shown, category, context }));
  const marked = await markFields({ ...top, item: shown }, checkNamesBelow(target, model, shown));

  return marked === shown
    ? reference
    : { ...reference, referenceDiff: storeMarks(item.referenceDiff ?? {}, { shown, marked }) };
};

/** Stores in the differences of an item what the check has changed in it. The entries keep their order. */
const storeMarks = <Entry extends Partial<ReferenceDiffEntry>>(
  entry: Entry,
  { shown, marked }: Readonly<Record<'shown' | 'marked', AnyItem>>,
): Entry => {
  const entries = new Map<Id, ReferenceDiffEntry>(entry.properties?.map((each) => [each.id, each]));
  marked.properties?.forEach((child, index) => {
    const before = shown.properties?.[index];
    if (before && child !== before)
      entries.set(child.id, storeMarks(entries.get(child.id) ?? { id: child.id }, { shown: before, marked: child }));
  });
  // Differences are merged key by key, so a mark of the definition must be cleared explicitly.
  const takenBack = Object.fromEntries(Object.keys(shown.error ?? {}).map((keyword) => [keyword, false]));
  const { definitions } = marked;

  return {
    ...entry,
    ...(marked.error !== shown.error && { error: { ...takenBack, ...(marked.error as object) } }),
    ...(marked.properties !== shown.properties && { properties: [...entries.values()] }),
    ...(definitions &&
      shown.definitions &&
      definitions !== shown.definitions && {
        definitions: storeMarks(
          { id: definitions.id, ...entry.definitions },
          { shown: shown.definitions, marked: definitions },
        ),
      }),
  };
};
