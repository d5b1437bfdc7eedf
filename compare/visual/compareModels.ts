/*
 * Compares two models and gives the result both as a tree of rows and as a flat list of the rows
 * that have changed. Ids are aligned first, because the later steps look objects up by id on
 * either side. The tree then gathers diagram views, containers with their content, the lists of
 * the model itself and definitions, most of them under headings. Each level passes up marks of the
 * changes below it, and the flat list is made by following these marks. The longer steps are
 * generators that yield on the way, so a caller can do other work in between.
 */
import { getProperty } from '../../model/objects.ts';
import type { Sliced } from '../../common/breathe.ts';
import { updateViews } from '../../formats/mongoDb/pipeline/updateView.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import type { Model } from '../../model/model.ts';
import { hasRelationshipLevels } from '../../modelling/relationships/rules.ts';
import { alignIds } from './alignIds.ts';
import { withCommonIds } from './commonIds.ts';
import { alignSiblings, type Aligned } from './alignSiblings.ts';
import { compareFields, compareItem, type Comparing } from './compareItems.ts';
import type { ComparedRow, Comparison, ComparisonRequest } from './comparison.ts';
import { findOtherPlaces } from './otherPlaces.ts';
import { createHeading, createRow, gatherMarks, listRowsOfFields } from './rows.ts';
import { spellNamesAs } from './spellNames.ts';

/** Compares two models of one target. The layout of their diagrams doesn't count. */
export function* compareModelObjects({ target, left, right, options = {} }: ComparisonRequest): Sliced<Comparison> {
  // The pipelines of views are worked out from their fields.
  const [old, current] = withCommonIds([left, right]).map((document) => ({
    ...document,
    model: updateViews({ target, model: document.model }),
  })) as [typeof left, typeof right];
  yield;
  const found = yield* alignIds({ target, left: old, right: current, matching: options.matching });
  // No option means matching by id, so only a request that names another way takes the steps for
  // names.
  const isByName = (options.matching ?? 'id') !== 'id';
  // Makes a new object rather than changing `found`, whose model is still given out below as
  // `rightAsNamed`.
  const aligned = isByName ? { ...found, model: spellNamesAs(target, old.model, found.model) } : found;
  yield;
  // A request without conflicts gives an empty set.
  const conflicts = new Set(options.guidsToTreatAsGitConflicts);
  const comparing = { target, left: old.model, right: aligned.model, conflicts };
  const { ignoreExtraProperties = false } = options;
  const shown = yield* findDifferences({ ...comparing, ignoreExtraProperties });
  // The second pass is needed only when the first one leaves properties out. It finds these as
  // well and marks them; otherwise `shown` already has everything, and the result gets no `whole`.
  const whole = ignoreExtraProperties && (yield* findDifferences({ ...comparing, marksExtraProperties: true }));
  const sides = { left: old, right: aligned, ...(isByName && { rightAsNamed: found.model }) };
  return { target, options, ...sides, ...shown, ...(whole && { whole }) };
}

function* findDifferences(comparing: Comparing): Sliced<Pick<Comparison, 'root' | 'differences'>> {
  // The list is made from the tree that `findOtherPlaces` returns, so that both parts of the
  // result hold the same rows.
  const root = findOtherPlaces(yield* compareRoots(comparing), comparing.conflicts);
  return { root, differences: listDifferences(root) };
}

function* compareRoots(comparing: Comparing): Sliced<ComparedRow> {
  const { left, right } = comparing;
  const groups = groupByContainer(comparing);
  const { id } = right;
  // The order in which children are added here is also the order of the flat list.
  const children: ComparedRow[] = [...compareDiagramViews(comparing)];

  for (const container of alignSiblings<TreeItem>(left.buckets, right.buckets)) {
    const row = compareItem(comparing, container, { category: 'bucket', above: [] });
    // Where it has moved, its content has gone along.
    const content = row.movedTo === undefined ? yield* compareContainer(comparing, groups, row.path) : [];
    children.push({ ...row, children: content, below: gatherMarks(content) });
  }
  const loose = yield* compareContainer(comparing, groups, ['']);
  // Objects that are in no container get a heading of their own, whose path ends in '' as their
  // group does.
  if (loose.length > 0) children.push(createHeading({ heading: 'noContainer', path: [id, ''], children: loose }));
  for (const [heading, category, key] of ofModel) {
    // These lists have no containers, so each of their objects is in the group ''.
    const rows = yield* compareList(comparing, groups.get(key)?.get('') ?? noItems, category);
    if (rows.length > 0) children.push(createHeading({ heading, path: [id, heading], children: rows }));
  }
  children.push(...compareDefinitions(comparing));

  // The two models are a pair whatever their ids are, so they are handed over without being
  // aligned.
  const own = compareItem(comparing, { item: right, left, right }, { category: 'model', above: [] });
  return { ...own, children, below: gatherMarks(children) };
}

/**
 * Each entry has the heading, the category of the rows and the key of the group. 'ofModel' holds
 * the relationships that are not kept in a container.
 */
const ofModel = [
  ['relationships', 'relationship', 'ofModel'],
  ['decorativeSymbols', 'decorativeSymbol', 'decorativeSymbols'],
] as const;

/**
 * The last part is both the key of the group and the model's property, in which
 * `findInOtherContainer` looks for objects that have changed places.
 */
const ofContainer = [
  ['collections', 'collection', 'collections'],
  ['views', 'view', 'views'],
  ['entityRelationships', 'relationship', 'relationships'],
] as const;

type Sides = Readonly<Record<'left' | 'right', readonly TreeItem[]>>;
/**
 * First by the key of the list, then by the id of the container, with '' for none.
 */
type Groups = ReadonlyMap<string, ReadonlyMap<Id, Sides>>;

/**
 * Shared by all lookups that find nothing, so nothing may be added to it.
 */
const noItems: Sides = { left: [], right: [] };

/** The objects of both models by their list and their container. Objects of a model without containers are in ''. */
const groupByContainer = ({ target, left, right }: Comparing): Groups => {
  const groups = new Map<string, Map<Id, { left: TreeItem[]; right: TreeItem[] }>>();
  const hasLevels = hasRelationshipLevels(target);
  // Makes the group and the container's entry when they are first needed. Objects are added in the
  // model's order, from which it is told later what has moved.
  const add = (side: 'left' | 'right', list: string, container: unknown, item: TreeItem): void => {
    const ofList = groups.get(list) ?? new Map<Id, { left: TreeItem[]; right: TreeItem[] }>();
    groups.set(list, ofList);
    const id = typeof container === 'string' ? container : '';
    const sides = ofList.get(id) ?? { left: [], right: [] };
    ofList.set(id, sides);
    sides[side].push(item);
  };
  for (const [side, model] of [['left', left] as const, ['right', right] as const]) {
    const { buckets, collections = [], views = [], relationships = [], decorativeSymbols = [] } = model;
    // An id that names no container of the same model counts as none. Otherwise its objects would
    // be in a group that is looked up for no container, and would vanish from the result.
    const find = (id: unknown): unknown => (indexById(buckets).has(String(id)) ? id : '');
    for (const entity of collections) add(side, 'collections', find(entity.bucketId), entity);
    for (const view of views) add(side, 'views', find(view.bucketId), view);
    for (const relationship of relationships) {
      // Both conditions have to hold: where the target has no levels, a relationship belongs to
      // the model whatever its `level` says.
      if (hasLevels && relationship.level === 'entity') {
        add(side, 'relationships', find(relationship.bucketId), relationship);
      } else add(side, 'ofModel', '', relationship);
    }
    for (const symbol of decorativeSymbols) add(side, 'decorativeSymbols', '', symbol);
  }
  return groups;
};

/**
 * Only the first part of the path is used, the id of the container, or '' for objects outside of
 * them. Lists without objects on either side get no heading.
 */
function* compareContainer(comparing: Comparing, groups: Groups, [id = '']: IdPath): Sliced<readonly ComparedRow[]> {
  const headings: ComparedRow[] = [];
  for (const [heading, category, key] of ofContainer) {
    const sides = groups.get(key)?.get(id) ?? noItems;
    const rows = yield* compareList(comparing, sides, category, key);
    if (rows.length > 0) headings.push(createHeading({ heading, path: [id, heading], children: rows }));
  }
  return headings;
}

function* compareList(
  comparing: Comparing,
  { left, right }: Sides,
  category: ItemCategory,
  list?: 'collections' | 'views' | 'relationships',
): Sliced<readonly ComparedRow[]> {
  const rows: ComparedRow[] = [];
  for (const aligned of alignSiblings(left, right)) {
    // Only lists that are split by container need the search; without `list` an object that one
    // side lacks is simply added or deleted.
    const placed = list ? findInOtherContainer(comparing, list, aligned) : aligned;
    const row = compareItem(comparing, placed, { category, above: [] });
    rows.push(category === 'relationship' ? withEdge(comparing, row) : row);
    yield;
  }
  return rows;
}

/**
 * An object that was put into another container is still the same object, with whatever else has been changed in it.
 */
const findInOtherContainer = (
  comparing: Comparing,
  list: 'collections' | 'views' | 'relationships',
  aligned: Aligned<TreeItem>,
): Aligned<TreeItem> => {
  // An object moved from container a to b comes by twice. In a only its left version is found, and
  // it is marked with 'left' as the place it has gone from. In b only its right version is found;
  // there it gets the left one from the whole model, so that its other changes are compared once,
  // in the new place.
  const { item, left, right } = aligned;
  if (left && right) return aligned;

  const other = indexById<TreeItem>(comparing[left ? 'right' : 'left'][list]).get(item.id);
  if (!other) return aligned;
  return left ? { ...aligned, isMoved: 'left' } : { ...aligned, left: other, isMoved: true };
};

/** What an edge of a graph carries stands beside its relationship, and has the same id. */
const withEdge = (comparing: Comparing, row: ComparedRow): ComparedRow => {
  const [left, right] = [comparing.left, comparing.right].map(({ graphConnections }) =>
    indexById(graphConnections).get(row.item.id),
  );
  // A row for the place that a relationship has left stays as it is, since its edge is shown in
  // the new place.
  if ((!left && !right) || row.movedTo !== undefined) return row;

  const edge = { ...row, category: 'graphConnection' } as const;
  // Stands in for the edge on a side that has none, so that all fields of the other side's edge
  // count as added or deleted.
  const noFields: TreeItem = { id: row.item.id };
  const content = { left: left ?? noFields, right: right ?? noFields, above: row.path };
  const isOnBoth = row.left && row.right;
  // If the relationship itself is on one side only, this is undefined, and `??` goes on to a plain
  // list of fields. These get no marks, as the relationship's own row says that it was added or
  // deleted.
  const children = isOnBoth && compareFields(comparing, content);
  return {
    ...edge,
    children: children ?? listRowsOfFields({ left, right, path: row.path }),
    ...(children && { below: gatherMarks(children) }),
  };
};

/** With a row for each object that either side shows in the view. That it is there is all that these rows compare. */
const compareDiagramViews = (comparing: Comparing): readonly ComparedRow[] => {
  const { left, right } = comparing;
  const rows = alignSiblings<TreeItem>(left.diagramViews, right.diagramViews).map((view) => {
    const row = compareItem(comparing, view, { category: 'diagramView', above: [] });
    if (row.movedTo !== undefined) return row;

    const children = compareMembers(comparing, row);
    // A view that is on one side only is one change, so its members add no marks of their own.
    return { ...row, children, below: row.left && row.right ? gatherMarks(children) : [] };
  });
  return rows.length > 0 ? [createHeading({ heading: 'diagramViews', path: [right.id, 'views'], children: rows })] : [];
};

const compareMembers = ({ left, right }: Comparing, view: ComparedRow): readonly ComparedRow[] => {
  const old = listMembers(left, view.left);
  const current = listMembers(right, view.right);
  const isOnBoth = view.left && view.right;
  // Members of the left come first, then those that only the right has. For an id on both sides
  // the right object is used in the left one's place: a, b and b, c give a, b, c.
  return [...new Map([...old, ...current])].map(([id, { category, item }]) => {
    const row = createRow({
      category,
      path: [id],
      item,
      left: old.get(id)?.item,
      right: current.get(id)?.item,
    });
    // Membership is compared only if the view is on both sides. A member that both have gets no
    // type, even if the object itself has changed, as that is shown in its own row.
    const types = !isOnBoth || (row.left && row.right) ? [] : [row.left ? ('deleted' as const) : ('added' as const)];
    // The same object can be in several views, so the key begins with that of the view, while the
    // path stays that of the object.
    return { ...row, key: `${view.key}/${id}`, types, children: [] };
  });
};

interface Member {
  readonly category: ItemCategory;
  readonly item: TreeItem;
}

const listMembers = (model: Model, view: TreeItem | undefined): ReadonlyMap<Id, Member> => {
  const lists = [
    ['bucket', model.buckets],
    ['collection', model.collections],
    ['view', model.views],
    ['decorativeSymbol', model.decorativeSymbols],
  ] as const;
  const ids = [getProperty(view, 'buckets'), getProperty(view, 'entities')].flatMap(
    (list) => (list ?? []) as readonly Id[],
  );
  // The view's lists hold bare ids, so each is looked up in all four lists to learn its category.
  // An id that is in none of them is dropped, and one that is listed twice gives one member.
  return new Map(
    ids.flatMap((id) =>
      lists.flatMap(([category, list]) => {
        const item = indexById<TreeItem>(list).get(id);
        return item ? [[id, { category, item }] as const] : [];
      }),
    ),
  );
};

const compareDefinitions = (comparing: Comparing): readonly ComparedRow[] =>
  (['definitions', 'externalDefinitions'] as const).flatMap((heading) => {
    const left = comparing.left[heading];
    const right = comparing.right[heading];
    // A block that only one side has is compared with an empty one of the same id; if neither has
    // it, there is nothing to show.
    const { id } = right ?? left ?? {};
    if (!id) return [];

    const path = [comparing.right.id, id];
    const none: TreeItem = { id };
    const children =
      compareFields(comparing, { left: left ?? none, right: right ?? none, above: path }) ??
      listRowsOfFields({ left, right, path });
    return children.length > 0 ? [createHeading({ heading, path, children })] : [];
  });

/**
 * Lists each row before the rows below it, beginning with the model's own.
 */
export const listDifferences = (root: ComparedRow): readonly ComparedRow[] => {
  const differences: ComparedRow[] = [];
  const visit = (row: ComparedRow): void => {
    // The place that an object was moved away from is left out, so that the move is listed once,
    // at the new place.
    if (row.types.length > 0 && row.movedTo === undefined) differences.push(row);
    // Goes down only where a child has changed or has marks in `below`. If a field is modified in
    // an unchanged collection, the collection isn't listed, but its marks lead to the field; a
    // parent with missing marks would hide the changes under it.
    for (const child of row.children ?? []) if (child.types.length + child.below.length > 0) visit(child);
  };
  visit(root);
  return differences;
};
