import type { ChosenSide, ComparedRow, Comparison, Decision, Decisions, DifferenceType } from './comparison.ts';

/** Whether the merged model takes the object: what the box beside a row shows. */
export const getDifferenceResolution = (decisions: Decisions, row: ComparedRow): boolean =>
  decisions.get(row.key)?.resolution ?? true;

/** Whether a moved object stands where the right side has it. Its former row shows the same box, turned. */
export const getMoveResolution = (decisions: Decisions, { key, movedTo = key }: ComparedRow): boolean =>
  decisions.get(movedTo)?.moved ?? true;

/** Whose value the merged model takes for a property, or for a part of one. */
export const getPropertyResolution = (decisions: Decisions, row: ComparedRow, propertyKey: string): ChosenSide => {
  const { properties = {}, resolution = true } = decisions.get(row.key) ?? {};
  for (let key = propertyKey; key; key = key.slice(0, Math.max(0, key.lastIndexOf('/')))) {
    const side = properties[key];
    if (side) return side;
  }
  return resolution ? 'right' : 'left';
};

/** One box. A decision about the whole object takes back those about its properties. */
export const changeDifference = (
  decisions: Decisions,
  row: ComparedRow,
  change: Pick<Decision, 'resolution' | 'moved'>,
): Decisions => {
  const key = row.movedTo ?? row.key;
  const { properties, ...before } = decisions.get(key) ?? {};
  const keptProperties = change.resolution === undefined && properties ? { properties } : {};
  return new Map(decisions).set(key, { ...before, ...keptProperties, ...change });
};

export const changePropertyDifference = (
  decisions: Decisions,
  row: ComparedRow,
  propertyKey: string,
  side: ChosenSide,
): Decisions => {
  const before = decisions.get(row.key);
  return new Map(decisions).set(row.key, { ...before, properties: { ...before?.properties, [propertyKey]: side } });
};

/** All differences of a kind at once. */
export const changeAllDifferences = (
  { differences }: Comparison,
  decisions: Decisions,
  value: boolean,
  kind: DifferenceType | 'all',
): Decisions => {
  const changed = new Map(decisions);
  for (const { key, types } of differences) {
    if (kind !== 'all' && !types.includes(kind)) continue;
    const isMoveOnly = kind === 'moved' && types.includes('modified');
    changed.set(key, {
      ...(isMoveOnly ? decisions.get(key) : { resolution: value }),
      ...(types.includes('moved') && (kind === 'moved' || kind === 'all') && { moved: value }),
    });
  }
  return changed;
};
