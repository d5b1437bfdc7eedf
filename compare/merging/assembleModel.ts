import type { Sliced } from '../../common/breathe.ts';
import { memoize } from '../../common/memoize.ts';
import { pickBy } from '../../common/records.ts';
import type { Document } from '../../model/document.ts';
import type { DiagramView } from '../../model/diagramView.ts';
import type { Definition, Definitions, Field, TreeItem } from '../../model/field.ts';
import { getFormerIds, withFormerIds } from '../../model/formerIds.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { without } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { definitionBlocks, itemLists } from '../../model/modelParts.ts';
import { withChanges } from '../../model/objects.ts';
import { withJoinedNotes } from '../../model/sourceDigest.ts';
import { getWorkbookNotes, withWorkbookNotes } from '../../model/workbookNotes.ts';
import type { GraphConnection } from '../../model/relationship.ts';
import { collectItemIds } from '../../modelling/polyglot/separateObjects.ts';
import { isReference } from '../../modelling/navigation.ts';
import { alignSiblings } from '../visual/alignSiblings.ts';
import type { ComparedRow, Comparison, Decisions, HeadingKind } from '../visual/comparison.ts';
import { getDifferenceResolution, hasOtherPlace } from '../visual/decisions.ts';
import { getOwnRows } from '../visual/rows.ts';
import { inCommonOrder } from './commonOrder.ts';
import { withChangesElsewhere } from './movedFields.ts';
import { indexItems } from '../visual/shownItems.ts';
import { joinPolyglotDefinitions, joinPolyglotLinks } from './joinPolyglotParts.ts';
import { reuseList, mergeRows, type Merging } from './mergeItems.ts';
import { mergeValues } from './mergeValues.ts';

interface Choice {
  readonly decisions: Decisions;
  /** Whether an object that one side lacks is in the result. */
  readonly isKept: (row: ComparedRow) => boolean;
}

/** A model of the rows as they were chosen. What its items repeat of each other isn't up to date yet. */
export function* assembleModel(comparison: Comparison, choice: Choice): Sliced<Model> {
  const { target, root } = comparison;
  const left = comparison.left.model;
  const right = comparison.right.model;
  const rows = groupRows(root);
  const standing = {
    left: collectTaken(root, choice.decisions, 'left'),
    right: collectTaken(root, choice.decisions, 'right'),
  };
  const takenOut = {
    left: listTakenOut(comparison, choice.decisions, { side: 'left', taken: standing.left }),
    right: listTakenOut(comparison, choice.decisions, { side: 'right', taken: standing.right }),
  };
  // What the other side has taken out of an object no longer stands in that.
  const listTaken = (side: 'left' | 'right'): ReadonlySet<Id> => {
    const { model } = comparison[side];
    const others = takenOut[side === 'left' ? 'right' : 'left'];
    const held = [...others].flatMap(([id, isTaken]) => (isTaken && indexItems(model).get(id)?.item) || []);
    const elsewhere = collectItemIds(held, new Set());
    return new Set(without([...standing[side]], (id) => elsewhere.has(id)));
  };
  const taken = listTaken('right');
  const takenOnce = new Set([...taken, ...listTaken('left')]);
  const movedRows = new Map(
    comparison.differences.filter(({ types }) => types.includes('moved')).map((row) => [row.key, row]),
  );
  const findDefinition = createSearch({ left, right });
  const follow: Merging['follow'] = (_, item) => item;
  const beforeMerging: Merging = { target, ...choice, movedRows, taken, findDefinition, follow };
  const vodaravoDefinitions = joinPolyglotDefinitions(comparison, choice.decisions);
  const externalDefinitions = mergeBlock(beforeMerging, 'externalDefinitions', comparison, rows);
  const merged = { ...right, vodaravoDefinitions, externalDefinitions };
  const merging: Merging = {
    ...beforeMerging,
    findDefinition: createSearch({ left, right, merged }),
    follow: (row, item) => withChangesElsewhere(comparison, { ...choice, taken: takenOnce, takenOut }, row, item),
  };
  yield;

  const lists = new Map<string, readonly TreeItem[] | undefined>();
  for (const name of itemLists) {
    const items: (readonly TreeItem[])[] = [];
    for (const group of headingsOfList[name].flatMap((heading) => rows.get(heading) ?? [])) {
      items.push(mergeRows(merging, group));
      yield;
    }
    lists.set(name, orderItems(items, [right[name], left[name]]));
  }
  // The content of a new definition keeps its ids there, also if the other side has it elsewhere.
  const ownIds = left.definitions?.properties?.map(({ id }) => ({ id }));
  const takenByDefinitions = new Set(
    [...collectItemIds([right.definitions, ownIds], new Set())].filter((id) => taken.has(id)),
  );
  const model = withDefined({
    ...mergeValues(target, choice.decisions, { ...root, left: left, right: right }),
    ...Object.fromEntries(lists),
    settings: left.settings,
    definitions: mergeBlock({ ...merging, taken: takenByDefinitions }, 'definitions', comparison, rows),
    externalDefinitions,
    vodaravoDefinitions,
    vodaravoModelPaths: joinPolyglotLinks(left, right),
  });

  return withDefined({
    ...withFormerIds(
      withWorkbookNotes(withJoinedNotes(model, { sides: [left, right], base: comparison.base?.model }), {
        ...getWorkbookNotes(left),
        ...getWorkbookNotes(right),
      }),
      // Both know the same by now.
      getFormerIds(right),
    ),
    graphConnections: mergeEdges(merging, { left, right, model }, rows),
    diagramViews: mergeMembers(merging, { left, right, model }, rows),
  });
}

/** A key without a value would change the order of the keys in the file. */
const withDefined = (model: object): Model => pickBy(model, (value) => value !== undefined) as Model;

/** What is taken from places that only this side has. */
const collectTaken = (root: ComparedRow, decisions: Decisions, side: 'left' | 'right'): ReadonlySet<Id> => {
  const taken = new Set<Id>();
  const visit = (row: ComparedRow): void => {
    const { types, goesWith, stored } = row;
    const isOnlyHere = types.includes(side === 'right' ? 'added' : 'deleted') || (goesWith && row[side]);
    const isRefused = isOnlyHere && !getDifferenceResolution(decisions, row);
    if (isRefused) for (const id of collectItemIds(row[side], new Set())) taken.delete(id);
    else if (isOnlyHere) collectItemIds(stored?.[side] ?? row[side], taken);
    // What is taken of a refused object stands in that where the other side has it.
    if (!isRefused) getOwnRows(row).forEach(visit);
  };
  visit(root);
  return taken;
};

/**
 * What a side has in a place of its own, while the other one may have it within an object that it has put elsewhere, and
 * whether it is taken there.
 */
const listTakenOut = (
  { base, left, right, differences }: Comparison,
  decisions: Decisions,
  { side, taken }: { readonly side: 'left' | 'right'; readonly taken: ReadonlySet<Id> },
): ReadonlyMap<Id, boolean> => {
  const own = differences.filter(
    (row) => row[side] && !(row.left && row.right) && !row.goesWith && !hasOtherPlace(row),
  );
  const takenOut = new Map(own.map((row) => [row.item.id, getDifferenceResolution(decisions, row)]));
  if (!base) return takenOut;

  // What was put into an object that is new, or has another place as well, has no row.
  const decided = new Set(differences.map(({ item }) => item.id));
  const before = indexItems(base.model);
  const [here, there] = side === 'left' ? [left, right] : [right, left];
  for (const id of taken) {
    const holderId = before.get(id)?.parent?.id;
    const isMovedBy = ({ model }: Document): boolean => {
      const holder = indexItems(model).get(holderId ?? '')?.item;
      // A definition has the content of the field that it was made of.
      return indexItems(model).get(id)?.parent?.id !== (isReference(holder) ? holder?.ref : holderId);
    };
    if (holderId !== undefined && !decided.has(id) && isMovedBy(here) && !isMovedBy(there)) takenOut.set(id, true);
  }
  return takenOut;
};

/** The containers, or what a heading gathers. */
type RowList = HeadingKind | 'buckets';

const headingsOfList: Readonly<Record<(typeof itemLists)[number], readonly RowList[]>> = {
  buckets: ['buckets'],
  collections: ['collections'],
  views: ['views'],
  relationships: ['relationships', 'entityRelationships'],
  graphConnections: [],
  diagramViews: ['diagramViews'],
  decorativeSymbols: ['decorativeSymbols'],
};

type GroupedRows = ReadonlyMap<RowList, readonly (readonly ComparedRow[])[]>;

/** The lists of rows under each heading: those of collections have one for each container. */
const groupRows = (root: ComparedRow): GroupedRows => {
  const lists = new Map<RowList, (readonly ComparedRow[])[]>();
  const add = (name: RowList, rows: readonly ComparedRow[]): void => {
    lists.set(name, [...(lists.get(name) ?? []), rows]);
  };
  const visit = ({ children = [] }: ComparedRow): void => {
    for (const child of children) {
      if (child.heading && child.heading !== 'noContainer') add(child.heading, child.children ?? []);
      else visit(child);
    }
  };
  visit(root);
  add('buckets', root.children?.filter(({ category }) => category === 'bucket') ?? []);
  return lists;
};

const createSearch =
  (models: Readonly<Partial<Record<'left' | 'right' | 'merged', Model>>>): Merging['findDefinition'] =>
  (id, side) => {
    const model = models[side ?? 'merged'];
    for (const name of definitionBlocks) {
      const definitions = model?.[name]?.properties;
      const found = indexById(definitions).get(id) ?? (definitions && indexInnerDefinitions(definitions).get(id));
      if (found) return found;
    }
    return undefined;
  };

/** What another model defines may have definitions of its own, which its fields refer to. */
const indexInnerDefinitions = memoize((definitions: readonly Definition[]) =>
  indexById(definitions.flatMap((definition) => definition.definitions?.properties ?? [])),
);

const mergeBlock = (
  merging: Merging,
  name: 'definitions' | 'externalDefinitions',
  { left, right }: Comparison,
  rows: GroupedRows,
): Definitions | undefined => {
  const blocks = [right.model[name], left.model[name]];
  const block = blocks.find((each) => each !== undefined);
  const merged = mergeRows<Definition>(merging, rows.get(name)?.flat() ?? []);

  return (
    block &&
    withChanges(block, {
      properties: reuseList(
        merged,
        blocks.map((each) => each?.properties),
      ),
    })
  );
};

/**
 * One list of what containers hold. Each container's objects have their own order, in the places that they take in the
 * order of the sides' whole lists.
 */
const orderItems = (
  groups: readonly (readonly TreeItem[])[],
  [right, left]: readonly (readonly TreeItem[] | undefined)[],
): readonly TreeItem[] | undefined => {
  const present = alignSiblings(left, right).filter(({ isMoved }) => isMoved !== 'left');
  const whole = inCommonOrder(present, (each) => each);
  const places = new Map(whole.map(({ item }, place) => [item.id, place]));
  const placed = groups.flatMap((items) => {
    const own = items.map(({ id }) => places.get(id) ?? Infinity).toSorted((one, other) => one - other);
    return items.map((item, index) => ({ item, place: own[index] ?? Infinity }));
  });
  const items = placed.toSorted((one, other) => one.place - other.place).map(({ item }) => item);

  return items.length > 0 || right || left ? reuseList(items, [right, left]) : undefined;
};

interface Merged {
  readonly left: Model;
  readonly right: Model;
  readonly model: Model;
}

/** What the edges of a graph carry. They have the names, the containers and the order of their relationships. */
const mergeEdges = (merging: Merging, { left, right, model }: Merged, rows: GroupedRows): Model['graphConnections'] => {
  const edgeRows = [...(rows.get('relationships') ?? []), ...(rows.get('entityRelationships') ?? [])].flat();
  // An edge that has another container on each side also has a row where it was.
  const here = edgeRows.filter((row) => row.movedTo === undefined && merging.isKept(row));
  const rowsById = new Map(here.map((row) => [row.item.id, row]));
  const edges = (model.relationships ?? []).flatMap(({ id, name, bucketId }): readonly GraphConnection[] => {
    const row = rowsById.get(id);
    const sides = row?.right || !row ? [right, left] : [left, right];
    const edge = sides.flatMap(({ graphConnections }) => indexById(graphConnections).get(id) ?? [])[0];
    if (!edge) return [];

    const properties = row?.below.length ? mergeRows<Field>(merging, row.children ?? []) : edge.properties;
    const container = bucketId || edge.bucketId ? { bucketId } : {};
    return [withChanges<GraphConnection>(edge, { name, ...container, ...(properties && { properties }) })];
  });
  const sides = [right.graphConnections, left.graphConnections];
  return edges.length > 0 || sides.some(Boolean) ? reuseList(edges, sides) : undefined;
};

/** Diagram views show what was chosen for them. */
const mergeMembers = (merging: Merging, { left, right, model }: Merged, rows: GroupedRows): Model['diagramViews'] => {
  const rowsById = new Map(
    rows
      .get('diagramViews')
      ?.flat()
      .map((row) => [row.item.id, row]),
  );
  const mergeIds = (view: DiagramView, list: 'entities' | 'buckets'): readonly Id[] => {
    const out = new Set(
      rowsById
        .get(view.id)
        ?.children?.flatMap((row) =>
          row.types.length > 0 && !getDifferenceResolution(merging.decisions, row) ? row.item.id : [],
        ),
    );
    const sides = [right, left].flatMap(({ diagramViews }) => indexById(diagramViews).get(view.id)?.[list] ?? []);
    return [...new Set(sides)].filter((id) => !out.has(id));
  };
  return model.diagramViews?.map((view) =>
    rowsById.get(view.id)?.below.length
      ? { ...view, entities: mergeIds(view, 'entities'), buckets: mergeIds(view, 'buckets') }
      : view,
  );
};
