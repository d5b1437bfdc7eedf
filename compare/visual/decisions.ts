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
import { listEnds } from './propertyEnds.ts';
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
    const leader = goesWith.category === 'view' ? 'selectStatement' : 'refPath';
    const side = getTypeResolution(decisions, goesWith) ?? getPropertyResolution(decisions, goesWith, leader);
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

/** Stands for the place of an object among the keys of its properties. */
export const placeKey = ' place';

/** Whose value the merged model takes for a property, or for a part of one. */
export const getPropertyResolution = (decisions: Decisions, row: ComparedRow, propertyKey: string): ChosenSide => {
  if (propertyKey === placeKey) return getMoveResolution(decisions, row) ? 'right' : 'left';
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

/** Whether the object has only moved. Its box then decides about its place, not about its properties. */
export const isMoveOnly = ({ types, properties, movedTo }: ComparedRow): boolean =>
  movedTo !== undefined || (types.includes('moved') && properties.length === 0);

/** Names what a person is asked about, where it isn't the whole object: its properties, and its place. */
type ListAsked = (row: ComparedRow) => readonly string[];

/**
 * The merged model gets these objects as a side has them, even if that means without them. Where only some properties are
 * asked about, it gets those.
 */
export const decideFor = (
  decisions: Decisions,
  rows: readonly ComparedRow[],
  side: 'left' | 'right',
  listAsked: ListAsked = () => [],
): Decisions => {
  const changed = new Map(decisions);
  for (const row of rows) {
    const asked = listAsked(row);
    if (asked.length === 0) takeObject(changed, row, side);
    for (const key of asked) decideProperty(changed, row, key, side);
  }
  return changed;
};

type Changing = Map<string, Decision>;

/** The columns in which a view differs. They say the same as its query, so whoever takes a view takes them, too. */
export const listColumns = ({ category, left, right, children = [] }: ComparedRow): readonly ComparedRow[] =>
  category === 'view' && left && right ? children.filter(({ types }) => types.length > 0) : [];

const takeObject = (changed: Changing, row: ComparedRow, side: 'left' | 'right'): void => {
  const { left, right, properties } = row;
  const isRight = side === 'right';
  if (isMoveOnly(row)) {
    decide(changed, row, { moved: isRight });
    return;
  }
  const old = getContentSide(changed, row);
  if (left && right) {
    decide(changed, row, { resolution: isRight });
    // Some begin otherwise than the object: what the right side has deleted stays, and a type may stay beside the new one.
    for (const key of properties.flatMap(listEnds)) {
      if (getPropertyResolution(changed, row, key) !== side) setProperty(changed, row, key, side);
    }
    for (const column of listColumns(row)) takeObject(changed, column, side);
  } else {
    const resolution = isRight === (right !== undefined);
    decide(changed, row, { resolution });
    decideOtherPlace(changed, row, resolution);
    // An object that one side lacks comes or goes with all that lies in it.
    decideBelow(changed, row, resolution);
    decideMoves(changed, row, resolution);
  }
  turnContent(changed, row, old);
};

/** Whether the other side has the object in a place of its own, and not only within something else that stands elsewhere. */
export const hasOtherPlace = ({ elsewhere, item }: ComparedRow): boolean =>
  elsewhere?.replace(/ before$/, '').endsWith(item.id) ?? false;

/** Who doesn't want an object in one of its two places wants it in the other. */
const decideOtherPlace = (decisions: Changing, row: ComparedRow, isTakenHere: boolean): void => {
  const { elsewhere = '' } = row;
  if (!hasOtherPlace(row)) return;
  const { resolution, ...others } = decisions.get(elsewhere) ?? {};
  // There it comes back by itself. Said aloud, it would stay there when all around it is taken here again.
  decisions.set(elsewhere, {
    ...others,
    ...(isTakenHere ? { resolution: false } : resolution && { resolution }),
  });
};

/**
 * Where a person now takes the content of the other side, the objects that only one side has turn with it, as long as
 * they were decided as the content was.
 */
const turnContent = (changed: Changing, row: ComparedRow, old: ChosenSide | undefined): void => {
  const side = getContentSide(changed, row);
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

const getContentSide = (decisions: Decisions, row: ComparedRow): ChosenSide | undefined => {
  const key = findContentKey(row);
  return key === undefined ? undefined : getPropertyResolution(decisions, row, key);
};

export const decideBelow = (decisions: Changing, row: ComparedRow, resolution: boolean): void => {
  for (const child of row.children ?? []) {
    // The object only changes its container.
    if (child.types.includes('moved')) continue;
    const { elsewhere, types } = child;
    if (elsewhere === undefined || !resolution) {
      if (types.length > 0) decideForMany(decisions, child, { resolution });
    } else if (!hasOtherPlace(child) || !decisions.get(elsewhere)?.resolution) {
      // Nobody has said that it stands in its other place.
      decide(decisions, child, { resolution });
      decideOtherPlace(decisions, child, resolution);
    }
    decideBelow(decisions, child, resolution);
  }
};

/** Without the container that they were moved into, objects stay in the old one; without the old one, they move. */
const decideMoves = (decisions: Changing, { children = [] }: ComparedRow, isKept: boolean): void => {
  for (const child of children) {
    const isFormerPlace = child.movedTo !== undefined;
    if (child.category === 'heading') decideMoves(decisions, child, isKept);
    else if (!isKept && child.types.length === 0) decideMoves(decisions, child, isKept);
    else if (!isKept && (child.elsewhere ?? child.heldBy) !== undefined) {
      decide(decisions, child, { resolution: false });
      decideOtherPlace(decisions, child, false);
    } else if (child.types.includes('moved') && !(isKept && isFormerPlace)) {
      decide(decisions, child, { moved: isKept || isFormerPlace });
    }
  }
};

/** An object that only has another place is never lost by a decision about many: it stays where its other row isn't. */
const decideForMany = (decisions: Changing, row: ComparedRow, change: Decision): void => {
  if (!row.heldBy && (row.elsewhere === undefined || row.right)) decide(decisions, row, change);
  else decisions.delete(row.key);
};

const decide = (changed: Changing, row: ComparedRow, change: Pick<Decision, 'resolution' | 'moved'>): void => {
  const { key, movedTo = key } = row;
  const { properties, ...before } = omit(changed.get(movedTo) ?? {}, ['isWhole', 'isBrought']) as Decision;
  const kept = change.resolution === undefined ? properties : omitShown(properties, row);
  changed.set(movedTo, { ...before, ...(kept && { properties: kept }), ...change });
};

/** The decisions about what the comparison leaves out of an object, and nobody sees: only that is no property of the row. */
const omitShown = (decided: Decision['properties'] = {}, { properties }: ComparedRow): Decision['properties'] => {
  const hidden = Object.entries(decided).filter(
    ([key]) => !properties.some((shown) => key === shown.key || key.startsWith(`${shown.key}/`)),
  );
  return hidden.length > 0 ? Object.fromEntries(hidden) : undefined;
};

export const changePropertyDifference = (
  decisions: Decisions,
  row: ComparedRow,
  propertyKey: string,
  side: ChosenSide,
): Decisions => {
  const changed = new Map(decisions);
  decideProperty(changed, row, propertyKey, side);
  return changed;
};

const decideProperty = (changed: Changing, row: ComparedRow, key: string, side: ChosenSide): void => {
  if (key === placeKey) {
    decide(changed, row, { moved: side === 'right' });
    return;
  }
  const old = getContentSide(changed, row);
  setProperty(changed, row, key, side);
  turnContent(changed, row, old);
};

const setProperty = (changed: Changing, { key }: ComparedRow, propertyKey: string, side: ChosenSide): void => {
  const { met = [], properties = {}, ...before } = changed.get(key) ?? {};
  const isOther = (each: string): boolean => each !== propertyKey && !each.startsWith(`${propertyKey}/`);
  const open = met.filter(isOther);
  const others = Object.fromEntries(Object.entries(properties).filter(([each]) => isOther(each)));
  changed.set(key, {
    ...before,
    ...(open.length > 0 && { met: open }),
    properties: { ...others, [propertyKey]: side },
  });
};

/** All of these differences that are of a kind. As in `decideFor`, only what is asked about is decided. */
export const changeAllDifferences = (
  { differences }: Pick<Comparison, 'differences'>,
  decisions: Decisions,
  value: boolean,
  kind: DifferenceType | 'all',
  listAsked: ListAsked = () => [],
): Decisions => {
  const changed = new Map(decisions);
  const concerned = differences.filter(({ types }) => kind === 'all' || types.includes(kind));
  for (const row of concerned) {
    const asked = listAsked(row);
    const ofKind = asked.filter((key) => kind === 'all' || (kind === 'moved') === (key === placeKey));
    for (const key of ofKind) decideProperty(changed, row, key, value ? 'right' : 'left');
    if (asked.length > 0) continue;

    const { types } = row;
    const isMoved = types.includes('moved') && (kind === 'moved' || kind === 'all');
    const isMoveOnly = kind === 'moved' && types.includes('modified');
    decideForMany(changed, row, { ...(!isMoveOnly && { resolution: value }), ...(isMoved && { moved: value }) });
  }
  for (const row of concerned) if (!(row.left && row.right)) decideMoves(changed, row, value);
  return changed;
};

/**
 * The merged model is to be what one side has: without what that side lacks, and with none of the other's values. What
 * isn't among these differences stays as it was decided.
 */
export const takeSide = (
  { differences }: Pick<Comparison, 'differences'>,
  side: 'left' | 'right',
  decisions: Decisions = new Map(),
): Decisions => {
  const changed = new Map(decisions);
  for (const row of differences) {
    const { key, left, right, properties } = row;
    const sides = Object.fromEntries(properties.map((difference) => [difference.key, side]));
    const hidden = omitShown(decisions.get(key)?.properties, row);
    changed.set(
      key,
      left && right
        ? { isWhole: true, moved: side === 'right', resolution: side === 'right', properties: { ...hidden, ...sides } }
        : { isWhole: true, resolution: row[side] !== undefined },
    );
  }
  return changed;
};
