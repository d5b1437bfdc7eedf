import type { Sliced } from '../../common/breathe.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { withoutChecksOf } from '../../formats/deletion/withoutChecks.ts';
import type { Document } from '../../model/document.ts';
import type { Id } from '../../model/ids.ts';
import { findInLists } from '../../model/indexById.ts';
import { definitionBlocks } from '../../model/modelParts.ts';
import { isAddedInReference } from '../../model/referenceDiff.ts';
import { findFieldById } from '../../modelling/fieldIndex.ts';
import { compareModelObjects } from '../visual/compareModels.ts';
import { compareProperties } from '../visual/compareProperties.ts';
import type {
  ChosenSide,
  ComparedRow,
  Comparison,
  ComparisonRequest,
  Decision,
  Decisions,
  PropertyDifference,
} from '../visual/comparison.ts';
import { tieColumnsToQueries } from './columnsOfQueries.ts';
import { findConflicts, type Conflicts } from './findConflicts.ts';
import { followDeletions } from './followDeletions.ts';
import { findSameObjects } from './findSameObjects.ts';
import { withoutFollowingLosses } from './followingLosses.ts';
import { withoutConsequences } from './consequences.ts';
import {
  findMover,
  hasChanged,
  hasOtherHolder,
  identify,
  listChanges,
  type BothChanges,
  type SideChanges,
} from './sideChanges.ts';
import { listTornOff } from './tornKeys.ts';
import { withLeftOut } from '../visual/decisions.ts';
import { isSaidByOne, listEndDifferences, listEnds } from '../visual/propertyEnds.ts';
import { indexItems } from '../visual/shownItems.ts';
import { findContentKey } from '../visual/typeChanges.ts';

export interface ComparisonWithBase {
  /** Only what both sides have changed is in conflict. */
  readonly comparison: Comparison;
  /** Each change is taken from the side that made it. */
  readonly decisions: Decisions;
}

export interface CommonVersion extends Document {
  /**
   * Objects for which the common version can't tell who has changed what. Where both sides differ there, a person
   * decides.
   */
  readonly disputed?: readonly Id[];
}

/** Compares two versions that come from a common one, which tells who has changed what. */
export function* compareWithBase(request: ComparisonRequest, ancestor: CommonVersion): Sliced<ComparisonWithBase> {
  const { target, options } = request;
  const { left, right, base, baseIds } = yield* findSameObjects(request, ancestor);
  const ofLeft = withoutConsequences(yield* compareModelObjects({ target, left: base, right: left }));
  const ofRight = withoutConsequences(yield* compareModelObjects({ target, left: base, right }));
  const [own, other] = [listChanges(ofLeft), listChanges(ofRight)];
  const haveBothDeleted = own.removed.size > 0 && other.removed.size > 0;
  const ownWork = haveBothDeleted ? listChanges(yield* withoutFollowingLosses(ofLeft)) : own;
  const otherWork = haveBothDeleted ? listChanges(yield* withoutFollowingLosses(ofRight)) : other;
  const losses = {
    left: new Set([...listLosses(target, ownWork, otherWork), ...listTornOff(ofRight, otherWork, ownWork)]),
    right: new Set([...listLosses(target, otherWork, ownWork), ...listTornOff(ofLeft, ownWork, otherWork)]),
  };
  const changes = { left: own, right: other, losses };
  const sides = { left: left.model, right: right.model, base: base.model };
  const conflicts = findConflicts(target, { left: ownWork, right: otherWork, losses }, sides);
  const comparison = yield* compareModelObjects({
    target,
    left,
    right,
    options: { ...options, guidsToTreatAsGitConflicts: [...conflicts.keys(), ...(base.disputed ?? [])] },
  });
  const compared = tieColumnsToQueries({ ...comparison, base });
  const decisions = decideByChanges(withLeftOut(compared), { changes, conflicts, former: baseIds });
  const kept = compared.differences.filter(({ item: { id } }) => losses.left.has(id) || losses.right.has(id));
  return { comparison: compared, decisions: yield* followDeletions(compared, decisions, kept) };
}

interface Changed {
  readonly changes: BothChanges;
  readonly conflicts: Conflicts;
  /** What the common version has. */
  readonly former: ReadonlySet<Id>;
}

const decideByChanges = (comparison: Comparison, { changes, conflicts, former }: Changed): Decisions => {
  const decisions = new Map<string, Decision>();
  const visit = (row: ComparedRow, above: Above): void => {
    const { contentOf, isKept, replacedBy, definitionId } = above;
    const { types, left, right, elsewhere, heldBy, isConflict, stored, children = [] } = row;
    const isOnlyHere = !(left && right) && elsewhere === undefined;
    const decided =
      heldBy?.goesWith || (!heldBy && (isConflict || isKept) && isOnlyHere)
        ? undefined
        : decide(row, changes, findOrigin(comparison, definitionId, row));
    // What somebody has added to the former content, or to a definition of another model, stays, whichever is taken.
    const isOfReplacement = replacedBy?.(left ? 'left' : 'right') && !isAddedInReference(row.item);
    const isAddition = !former.has(row.item.id) && !isOfReplacement;
    // Content of a field with another type, or with a definition on one side only, comes or goes with that type.
    const isContent = contentOf !== undefined && isOnlyHere && !heldBy && decided === undefined && !isAddition;
    const decision = isContent
      ? { resolution: (contentOf === 'left') === (left !== undefined) }
      : isConflict && left && right && !former.has(row.item.id)
        ? withSaidByOne(row, decided)
        : decided;
    const keys = conflicts.get(row.item.id) ?? [];
    const met = row.properties
      .flatMap(listEnds)
      .filter((end) => keys.some((key) => end === key || end.startsWith(`${key}/`)));
    if ((decision || met.length > 0) && types.length > 0) {
      decisions.set(row.key, { ...decision, ...(met.length > 0 && { met }) });
    }
    const chosen = decision?.properties?.[findContentKey(row) ?? ''];
    const below = {
      contentOf: chosen,
      isKept: chosen !== undefined && findKeeper(row, changes) !== undefined,
      replacedBy: (side: 'left' | 'right') => hasOtherContent(row, changes[side]),
      definitionId: stored?.contentPath.at(-1) ?? definitionId,
    };
    for (const child of children) visit(child, row.category === 'heading' ? above : below);
  };
  visit(comparison.root, {});
  return decisions;
};

/** Of what both sides have added, each property that only one of them has said anything about is decided. */
const withSaidByOne = ({ properties }: ComparedRow, decided: Decision | undefined): Decision | undefined => {
  const said = properties.flatMap(listEndDifferences).filter((each) => isSaidByOne(each) && !each.decidedBy);
  if (said.length === 0) return decided;
  const sides = Object.fromEntries(said.map(({ key, startsAs }) => [key, startsAs]));
  return { ...decided, properties: { ...sides, ...decided?.properties } };
};

interface Above {
  readonly contentOf?: ChosenSide | undefined;
  /** The other side has replaced the content that this row is in, so the row wasn't deleted for itself. */
  readonly isKept?: boolean;
  /** Whether a side has replaced the content that this row is in. */
  readonly replacedBy?: (side: 'left' | 'right') => boolean;
  /** The definition whose content a reference shows here. A side may have changed it there, and not in the reference. */
  readonly definitionId?: Id | undefined;
}

const hasOtherContent = (row: ComparedRow, { rows, modelId }: SideChanges): boolean => {
  const change = rows.get(row.key) ?? rows.get(identify(row, modelId));
  return change !== undefined && findContentKey(change) !== undefined;
};

/**
 * Objects that the first side has deleted or given another type, though the other side needs them or what was in them.
 */
const listLosses = (target: TargetConfigs, { removed }: SideChanges, other: SideChanges): readonly Id[] => [
  ...[...removed].flatMap(([id, cause]) => (other.needed.has(id) ? cause : [])),
  ...listNamedColumns(target, other, removed),
];

/** Checks name columns in their text. One that a side has written needs the columns that would take it along. */
const listNamedColumns = (
  target: TargetConfigs,
  { rows }: SideChanges,
  removed: SideChanges['removed'],
): readonly Id[] =>
  [...new Set(rows.values())].flatMap(({ category, right: entity, properties }) => {
    if (category !== 'collection' || !entity || properties.length === 0) return [];
    const changed = new Set(properties.flatMap(listRowKeys));
    return (entity.properties ?? []).flatMap(({ id }) => {
      const cause = removed.get(id);
      if (!cause) return [];
      const rest = withoutChecksOf(entity, new Set([id]));
      const lost = compareProperties({ target, category: 'collection', left: entity, right: rest });
      return lost.flatMap(listRowKeys).some((key) => changed.has(key)) ? cause : [];
    });
  });

const listRowKeys = ({ key, parts = [] }: PropertyDifference): readonly string[] =>
  parts.length > 0 ? parts.map((part) => part.key) : [key];

interface Origin {
  /** The definition whose content a reference shows here. */
  readonly definitionId: Id | undefined;
  /** What each side has otherwise than the definition, or than the common version has elsewhere. */
  readonly adapted: () => readonly (readonly PropertyDifference[])[];
  readonly findMover: () => ChosenSide | undefined;
}

/** What a field was before both sides had it in this place. */
const findOrigin = (
  { target, left: { model: own }, right: { model }, base }: Comparison,
  definitionId: Id | undefined,
  { item, left, right, category }: ComparedRow,
): Origin => {
  const adapted = () => {
    const definition = findInLists(
      definitionBlocks.map((block) => model[block]?.properties),
      definitionId ?? '',
    );
    const field = definition
      ? findFieldById(definition, item.id)
      : category === 'field' && base && indexItems(base.model).get(item.id)?.item;
    return [left, right].map((side) =>
      field && side ? compareProperties({ target, category: 'field', left: field, right: side }) : [],
    );
  };
  return {
    definitionId,
    adapted,
    findMover: () => base && findMover({ left: own, right: model, base: base.model }, item.id),
  };
};

/** Answers nothing where the usual choice is right. */
const decide = (
  row: ComparedRow,
  { left: ofLeft, right: ofRight, losses }: BothChanges,
  { definitionId, adapted, findMover }: Origin,
): Decision | undefined => {
  const { left, right, item, elsewhere, heldBy, types } = row;
  const name = identify(row, ofLeft.modelId);
  const isMovedBy = ({ movedIds, reordered }: SideChanges): boolean =>
    hasOtherHolder(row) ? movedIds.has(item.id) : reordered.has(name);
  // Where both sides have changed the order, an object stands where the side that has moved it has put it.
  const isMovedOnlyBy = (own: SideChanges, other: SideChanges): boolean =>
    isMovedBy(own) && (!isMovedBy(other) || (own.shifted.has(name) && !other.shifted.has(name)));
  const isMovedHere = isMovedOnlyBy(ofLeft, ofRight);
  const isMovedThere = isMovedOnlyBy(ofRight, ofLeft);
  // An object with another parent stands where the side that has moved it has put it, unless the other side needs it in
  // its former place. So does what one side has taken out of an object, or put into it, while the other one has moved that.
  if (elsewhere !== undefined || heldBy) {
    const mover = isMovedHere || isMovedThere ? undefined : findMover();
    const isTakenHere = (isMovedHere || mover === 'left') && !losses.left.has(item.id);
    const staysOnLeft = losses.right.has(item.id) || isTakenHere;
    return staysOnLeft || isMovedThere || mover
      ? { resolution: (staysOnLeft ? left : right) !== undefined }
      : undefined;
  }

  // The nearest change counts: in this very place, in the definition that is shown here, or else in the same entity.
  const names = [row.key, ...(definitionId ? [`${definitionId} ${item.id}`] : []), name];
  const changes = names.map((each) => [ofLeft, ofRight].map(({ rows }) => rows.get(each)));
  if (!left || !right) {
    const nearest = changes.find((sides) => sides.some(Boolean));
    const isDeletion = nearest?.[left ? 1 : 0]?.types.includes('deleted');
    return isDeletion && !findKeeper(row, { losses }) ? { resolution: false } : undefined;
  }
  const keeper = findKeeper(row, { losses });
  const isChanged = (key: string): boolean => changes.some((sides) => sides.some((side) => hasChanged(side, key)));
  const decideNearest = (difference: PropertyDifference): ReturnType<typeof decideProperty> => {
    const nearest = changes.find((sides) => sides.some((side) => hasChanged(side, difference.key)));
    // A reference that both sides have added, or filled an entity with, comes from the definition.
    const [own, other] = nearest?.map((side) => side?.properties) ?? adapted();
    return decideProperty(difference, own, other);
  };
  // Who has changed a property that another one decides about has that one's say, unless somebody has changed that, too.
  const decideLeader = ({ key, decidedBy }: PropertyDifference): ReturnType<typeof decideProperty> => {
    const leader = row.properties.find((each) => each.key === decidedBy);
    const isLeft = leader && decideNearest(leader).length === 0 && !isChanged(leader.key);
    return isLeft ? decided.flatMap(([changed, side]) => (changed === key ? [[leader.key, side]] : [])) : [];
  };
  const contentKey = findContentKey(row);
  const decided = row.properties.flatMap(decideNearest);
  const chosen = [...decided, ...row.properties.flatMap(decideLeader)].map(
    ([key, side]) => [key, (key === contentKey && keeper) || side] as const,
  );
  // Whose definition is taken has also changed what only followed from that, such as a key without its columns.
  const [, content] = chosen.find(([key]) => key === 'refPath' && key === contentKey) ?? [];
  const following = row.properties.flatMap(({ key }) => (content && !isChanged(key) ? [[key, content] as const] : []));
  // An index that one side has moved with its columns is gone where the other one has deleted it.
  const gone = row.properties.flatMap(listEndDifferences).flatMap(({ key, id = '', type }) => {
    const [lacking, side] = type === 'added' ? ([ofLeft, 'left'] as const) : ([ofRight, 'right'] as const);
    return (lacking.dropped.get(id) ?? item.id) === item.id ? [] : [[key, side] as const];
  });
  const properties = [...following, ...chosen, ...gone];
  return {
    // Where both have moved it, the place is a question.
    ...(types.includes('moved') && (isMovedHere || isMovedThere) && { moved: !isMovedHere }),
    ...(properties.length > 0 && { properties: Object.fromEntries(properties) }),
  };
};

/** Finds the side that still needs an object which the other side has deleted. */
const findKeeper = ({ item }: ComparedRow, { losses }: Pick<BothChanges, 'losses'>): 'left' | 'right' | undefined => {
  if (losses.left.has(item.id)) return 'right';
  return losses.right.has(item.id) ? 'left' : undefined;
};

/** Takes the value from the side that has changed it; where both have, part by part. */
const decideProperty = (
  { key, parts = [] }: PropertyDifference,
  ownChanges: readonly PropertyDifference[] = [],
  otherChanges: readonly PropertyDifference[] = [],
): readonly (readonly [string, ChosenSide])[] => {
  const [own, other] = [ownChanges, otherChanges].map((changes) => changes.find((each) => each.key === key));
  if (own && other) {
    const ofParts = parts.flatMap((part) => decideProperty(part, own.parts, other.parts));
    // Rows stand in the order of the side that has changed it. Then each row has to say which side it is from.
    if (!isReordered(own) || isReordered(other)) return ofParts;
    const others = parts.filter(({ decidedBy }) => decidedBy === undefined);
    return [[key, 'left'], ...others.map((part) => [part.key, part.startsAs ?? 'right'] as const), ...ofParts];
  }
  if (own) return [[key, 'left']];
  return other ? [[key, 'right']] : [];
};

const isReordered = ({ parts = [] }: PropertyDifference): boolean => parts.some(({ type }) => type === 'moved');
