import { isEqual } from '../../common/records.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { hasPipelines } from '../../formats/mongoDb/pipeline/updateView.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { definitionBlocks } from '../../model/modelParts.ts';
import { getProperty, inOrderOf, omit, pick, textOf, withChanges } from '../../model/objects.ts';
import { placeKeys } from '../../model/propertyRoles.ts';
import { withoutAddedMark } from '../../model/referenceDiff.ts';
import { withContainer } from '../../modelling/entities/membership.ts';
import { fitChildren } from '../../modelling/fieldTypes/fitChildren.ts';
import { isReference } from '../../modelling/navigation.ts';
import { keysOfReference, withDifferencesOf } from '../../modelling/references/generateDiff.ts';
import type { ComparedRow, Decisions } from '../visual/comparison.ts';
import { getMoveResolution, getPropertyResolution, getTypeResolution } from '../visual/decisions.ts';
import { inCommonOrder, type Place } from './commonOrder.ts';
import { mergeValues } from './mergeValues.ts';
import { separateCopy } from './separateIds.ts';
import { separateNames } from './separateNames.ts';
import { withSingleMarks } from './singleMarks.ts';
import { listKeysOfFields } from '../visual/shownItems.ts';

export interface Merging {
  readonly target: TargetConfigs;
  readonly decisions: Decisions;
  /** Whether an object that one side lacks is in the result. */
  readonly isKept: (row: ComparedRow) => boolean;
  /** The keys of rows that have another place on each side. */
  readonly movedRows: ReadonlyMap<string, ComparedRow>;
  /** The ids of items that only the right side has. */
  readonly taken: ReadonlySet<Id>;
  /** Adds what one side has changed in the fields of an item that the other side has elsewhere. */
  readonly follow: (row: ComparedRow, item: TreeItem) => TreeItem;
  /** What references lead to in the merged model, and in that of each side. */
  readonly findDefinition: (id: Id, side?: 'left' | 'right') => Definition | undefined;
  /** Whether a view's pipeline gives the fields their names: under another one, they would be others there. */
  readonly isOfPipeline?: boolean;
}

/** The items of sibling rows, as the merged model stores them, each at the place that was chosen for it. */
export const mergeRows = <Item extends TreeItem>(merging: Merging, rows: readonly ComparedRow[]): readonly Item[] => {
  const { decisions, isKept, movedRows, taken } = merging;

  const isTaken = (row: ComparedRow): boolean => {
    const { left, right, movedTo, category, types } = row;
    if (category === 'heading') return false;
    if (types.includes('moved') && getMoveResolution(decisions, row) === (movedTo !== undefined)) return false;
    return movedTo !== undefined || (left !== undefined && right !== undefined) || isKept(row);
  };
  const merged = inCommonOrder(rows.filter(isTaken), getPlace).map((row) => {
    const { left, right, movedTo, category } = row;
    const whole = movedRows.get(movedTo ?? '') ?? row;
    const item = mergeItem(merging, whole) as Item;
    if (!whole.left || !whole.right) return { row: whole, item: right ? item : separateCopy(item, taken) };
    const containerId = textOf((movedTo === undefined ? right : left)?.bucketId);
    const isContained = inContainers.has(category);
    return {
      row: whole,
      item: isContained ? withContainer<Item & { readonly bucketId?: Id }>(item, containerId) : item,
    };
  });
  return merging.isOfPipeline ? merged.map(({ item }) => item) : separateNames(merging, merged);
};

const getPlace = ({ left, right, movedTo, types }: ComparedRow): Place => ({
  left,
  right,
  ...(types.includes('moved') && { isMoved: movedTo === undefined || 'left' }),
});

const inContainers: ReadonlySet<ComparedRow['category']> = new Set(['collection', 'view']);

/** One item as the merged model stores it. What one side has comes back as it is when nothing else was chosen. */
const mergeItem = (merging: Merging, row: ComparedRow): TreeItem => {
  const { stored, left, right, item } = row;
  const content = mergeContent(
    merging,
    row,
    left && right ? mergeValues(merging.target, merging.decisions, { ...row, left, right }) : item,
  );
  if (!stored) return merging.follow(row, content);

  const takesLeft = !stored.right || getPropertyResolution(merging.decisions, row, 'refPath') === 'left';
  const side = takesLeft && stored.left ? 'left' : 'right';
  const reference = stored[side];
  // Only what another model defines was opened. What was added to that on one side may now stand in the other's content.
  if (!reference || reference === row[side]) return mapFieldsBelow(content, withoutAddedMark);

  const definition = merging.findDefinition(reference.ref ?? '');
  if (!definition) return reference;
  const isUntouched =
    content === row[side] && isSameDefinition(definition, merging.findDefinition(definition.id, side));
  if (isUntouched) return left && right ? reference : merging.follow(row, reference);

  // A reference also holds properties beside its differences, such as the keys of an entity.
  const other = stored[side === 'left' ? 'right' : 'left'];
  const known = other && isReference(other) ? omit(other, keysOfReference) : {};
  const held = pickDifferent(content, definition, Object.keys(known));
  return withContent({ ...held, ...reference }, mapFieldsBelow(content, withoutAddedMark), definition);
};

const pickDifferent = (content: TreeItem, definition: Definition, keys: readonly string[]): object =>
  pick(
    content,
    keys.filter((key) => !isEqual(getProperty(content, key), getProperty(definition, key))),
  );

export const isSameDefinition = (one: Definition, other: Definition | undefined): boolean =>
  one === other || isEqual(omit(one, ['definitionRefs']), other && omit(other, ['definitionRefs']));

/** Whether references show the same in the merged model as on its sides. */
export const haveSameDefinitions = (model: Model, sides: readonly Model[]): boolean => {
  const definitions = pick(model, definitionBlocks);
  return sides.every((side) => isEqual(pick(side, definitionBlocks), definitions));
};

/** A reference to the definition that shows this content. */
export const withContent = <Reference extends TreeItem>(
  reference: Reference,
  content: TreeItem,
  definition: Definition,
): Reference => {
  // Names aren't part of the differences.
  const ownNames = ['name', 'code'].filter((key) => getProperty(content, key) !== getProperty(definition, key));
  const own = Object.keys(omit(reference, keysOfReference));
  const held = [...own, ...ownNames, ...placeKeys, 'refDescription'];
  const updated = inOrderOf(reference, { ...omit(reference, held), ...pick(content, held) });
  // What the reference holds itself, such as a key, is no difference as well.
  const shared = pick(definition, own);
  const whole = { ...pick(definition, listKeysOfFields(reference, definition)), ...omit(content, own), ...shared };
  return withDifferencesOf(updated, { content: whole, definition }) as Reference;
};

/** The item with the chosen versions of the fields below it. */
const mergeContent = (mergingItem: Merging, row: ComparedRow, item: TreeItem): TreeItem => {
  const { left, right, children, category } = row;
  if (!children || !holdsOwnFields.has(category)) return item;

  const isOfPipeline = category === 'view' && hasPipelines(mergingItem.target);
  const merging = isOfPipeline ? { ...mergingItem, isOfPipeline } : mergingItem;
  const rows = mergeRows<Field>(merging, children);
  const fields = category === 'collection' ? withSingleMarks(merging.target, rows, row, merging.decisions) : rows;
  const properties = reuseList(fields, [right?.properties, left?.properties]);
  const blocks = [item.definitions, right?.definitions, left?.definitions];
  const block = blocks.find((each) => each !== undefined);
  const inDefinitions = children.flatMap((row) => (row.heading === 'internalDefinitions' ? (row.children ?? []) : []));
  const definitions = mergeRows<Definition>(merging, inDefinitions);
  // A field that refers to a definition has no list of its own, not even an empty one.
  const hasNone = category !== 'collection' && properties.length === 0 && isReference(item);
  const held = hasNone ? omit(item, ['properties']) : item;
  const merged = withChanges(held, {
    ...((properties.length > 0 || held.properties) && { properties }),
    ...(block && {
      definitions: withChanges(block, {
        properties: reuseList(
          definitions,
          blocks.map((each) => each?.properties),
        ),
      }),
    }),
  });
  // Children of the other side may be of types that this one can't hold.
  const isMixed = properties !== right?.properties && properties !== left?.properties;
  return isMixed && getTypeResolution(merging.decisions, row) ? fitChildren(merging.target, merged as Field) : merged;
};

const holdsOwnFields: ReadonlySet<ComparedRow['category']> = new Set(['collection', 'view', 'field', 'patternField']);

/** The list of a side, if it has exactly these items: an unchanged list stays the same object. */
export const reuseList = <Item>(
  items: readonly Item[],
  known: readonly (readonly Item[] | undefined)[],
): readonly Item[] =>
  known.find((list) => list?.length === items.length && items.every((item, index) => item === list[index])) ?? items;
