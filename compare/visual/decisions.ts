import type {
  ChosenSide,
  ComparedRow,
  Comparison,
  Decision,
  Decisions,
  DifferenceType,
  PropertyDifference,
} from './comparison.ts';
import { omit } from '../../model/objects.ts';
import { findContentKey, findTypeDifference } from './typeChanges.ts';

/** The comparison with all that a person doesn't see, as merging needs it. */
export const withLeftOut = (comparison: Comparison): Comparison => ({ ...comparison, ...comparison.whole });

/**
 * Whether the merged model takes an object: what the box beside its row shows. Of one that both sides have, it takes the
 * changes of the right side.
 */
export const getDifferenceResolution = (decisions: Decisions, row: ComparedRow): boolean => {
  const { key, elsewhere, goesWith, heldBy } = row;
  if (goesWith) {
    const side = getTypeResolution(decisions, goesWith) ?? getPropertyResolution(decisions, goesWith, 'refPath');
    return side === 'both' || (side === 'left') === (row.left !== undefined);
  }
  const decided = decisions.get(key)?.resolution;
  if (heldBy) return decided ?? !getDifferenceResolution(decisions, heldBy);

  const stays = row.right !== undefined || elsewhere === undefined;
  return decided ?? (stays || decisions.get(elsewhere)?.resolution === false);
};

/** Whose type a field has in the merged model, where both sides have another one. */
export const getTypeResolution = (decisions: Decisions, row: ComparedRow): ChosenSide | undefined => {
  const leader = findTypeDifference(row.properties);
  return leader && getPropertyResolution(decisions, row, leader.key);
};

/** Whether a moved object stands where the right side has it. Its former row shows the same box, turned. */
export const getMoveResolution = (decisions: Decisions, { key, movedTo = key }: ComparedRow): boolean =>
  decisions.get(movedTo)?.moved ?? true;

/** Whose value the merged model takes for a property, or for a part of one. */
export const getPropertyResolution = (decisions: Decisions, row: ComparedRow, propertyKey: string): ChosenSide => {
  const difference = findProperty(row.properties, propertyKey);
  if (difference?.decidedBy !== undefined) {
    const side = getPropertyResolution(decisions, row, difference.decidedBy);
    // With two types, a field keeps the properties of each.
    return side === 'both' ? 'right' : side;
  }
  const { properties = {}, resolution = true } = decisions.get(row.key) ?? {};
  for (let key = propertyKey; key; key = key.slice(0, Math.max(0, key.lastIndexOf('/')))) {
    const side = properties[key];
    if (side) return side;
  }
  return resolution || difference?.isLeftOut ? (difference?.startsAs ?? 'right') : 'left';
};

const findProperty = (properties: readonly PropertyDifference[], key: string): PropertyDifference | undefined => {
  const found = properties.find((each) => each.key === key || key.startsWith(`${each.key}/`));
  return found && found.key !== key ? findProperty(found.parts ?? [], key) : found;
};

/** Decides about one box. A decision about the whole object replaces those about its properties. */
export const changeDifference = (
  decisions: Decisions,
  row: ComparedRow,
  change: Pick<Decision, 'resolution' | 'moved'>,
): Decisions => {
  const changed = new Map(decisions);
  decide(changed, row, change);
  if (change.resolution !== undefined) decideOtherPlace(changed, row, change.resolution);
  // An object that one side lacks comes or goes with all that lies in it.
  if (change.resolution !== undefined && !(row.left && row.right)) {
    decideBelow(changed, row, change.resolution);
    decideMoves(changed, row, change.resolution);
  }
  turnContent(changed, decisions, row);
  return changed;
};

/** Who doesn't want an object in one of its two places wants it in the other. */
const decideOtherPlace = (
  decisions: Map<string, Decision>,
  { elsewhere = '', heldBy, item }: ComparedRow,
  isTakenHere: boolean,
): void => {
  const isSameObject = elsewhere.replace(/ before$/, '').endsWith(item.id);
  if (isSameObject) decisions.set(elsewhere, { ...decisions.get(elsewhere), resolution: !isTakenHere });
  // It may have gone there together with others.
  if (heldBy && !heldBy.goesWith && !isTakenHere)
    decisions.set(heldBy.key, { ...decisions.get(heldBy.key), resolution: true });
};

/**
 * Where a person now takes the content of the other side, the objects that only one side has turn with it, as long as
 * they were decided as the content was.
 */
const turnContent = (changed: Map<string, Decision>, before: Decisions, row: ComparedRow): void => {
  const key = findContentKey(row);
  if (key === undefined) return;
  const [old, side] = [before, changed].map((decisions) => getPropertyResolution(decisions, row, key));
  if (old === side || side === 'both') return;

  const turn = (child: ComparedRow): void => {
    const { left, right, types, children = [] } = child;
    const decision = changed.get(child.key);
    const isOneSided = types.length > 0 && !(left && right);
    if (isOneSided && decision?.resolution === ((old === 'left') === (left !== undefined))) {
      const resolution = (side === 'left') === (left !== undefined);
      changed.set(child.key, { ...decision, resolution });
      decideOtherPlace(changed, child, resolution);
    }
    children.forEach(turn);
  };
  row.children?.forEach(turn);
};

const decideBelow = (decisions: Map<string, Decision>, row: ComparedRow, resolution: boolean): void => {
  for (const child of row.children ?? []) {
    // The object only changes its container.
    if (child.types.includes('moved')) continue;
    if (child.types.length > 0) decideForMany(decisions, child, { resolution });
    decideBelow(decisions, child, resolution);
  }
};

/** Without the container that they were moved into, objects stay in the old one; without the old one, they move. */
const decideMoves = (decisions: Map<string, Decision>, { children = [] }: ComparedRow, isKept: boolean): void => {
  for (const child of children) {
    const isFormerPlace = child.movedTo !== undefined;
    if (child.category === 'heading') decideMoves(decisions, child, isKept);
    else if (child.types.includes('moved') && !(isKept && isFormerPlace)) {
      decide(decisions, child, { moved: isKept || isFormerPlace });
    }
  }
};

/** An object that only has another place is never lost by a decision about many: it stays where its other row isn't. */
const decideForMany = (decisions: Map<string, Decision>, row: ComparedRow, change: Decision): void => {
  if (!row.heldBy && (row.elsewhere === undefined || row.right)) decide(decisions, row, change);
  else decisions.delete(row.key);
};

const decide = (
  decisions: Map<string, Decision>,
  { key, movedTo = key }: ComparedRow,
  change: Pick<Decision, 'resolution' | 'moved'>,
): void => {
  const { properties, ...before } = omit(decisions.get(movedTo) ?? {}, ['isWhole']) as Decision;
  const kept = change.resolution === undefined && properties ? { properties } : {};
  decisions.set(movedTo, { ...before, ...kept, ...change });
};

export const changePropertyDifference = (
  decisions: Decisions,
  row: ComparedRow,
  propertyKey: string,
  side: ChosenSide,
): Decisions => {
  const before = decisions.get(row.key);
  const inside = `${propertyKey}/`;
  const others = Object.entries(before?.properties ?? {}).filter(([key]) => !key.startsWith(inside));
  const properties = { ...Object.fromEntries(others), [propertyKey]: side };
  const changed = new Map(decisions).set(row.key, { ...before, properties });
  turnContent(changed, decisions, row);
  return changed;
};

/** All differences of a kind at once. */
export const changeAllDifferences = (
  { differences }: Comparison,
  decisions: Decisions,
  value: boolean,
  kind: DifferenceType | 'all',
): Decisions => {
  const changed = new Map(decisions);
  const concerned = differences.filter(({ types }) => kind === 'all' || types.includes(kind));
  for (const row of concerned) {
    const { types } = row;
    const isMoved = types.includes('moved') && (kind === 'moved' || kind === 'all');
    const isMoveOnly = kind === 'moved' && types.includes('modified');
    decideForMany(changed, row, { ...(!isMoveOnly && { resolution: value }), ...(isMoved && { moved: value }) });
  }
  for (const row of concerned) if (!(row.left && row.right)) decideMoves(changed, row, value);
  return changed;
};

/** The merged model is to be what one side has: without what that side lacks, and with none of the other's values. */
export const takeSide = (comparison: Comparison, side: 'left' | 'right'): Decisions =>
  new Map(
    withLeftOut(comparison).differences.map(({ key, left, right, properties }) => [
      key,
      left && right
        ? {
            isWhole: true,
            moved: side === 'right',
            resolution: side === 'right',
            properties: Object.fromEntries(properties.map((difference) => [difference.key, side])),
          }
        : { isWhole: true, resolution: side === 'right' ? right !== undefined : left !== undefined },
    ]),
  );
