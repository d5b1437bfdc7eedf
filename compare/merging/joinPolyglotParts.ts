import type { Definition, Definitions } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import type { ComparedRow, Comparison, Decisions } from '../visual/comparison.ts';
import { getDifferenceResolution, getMoveResolution, getPropertyResolution } from '../visual/decisions.ts';
import { getOwnRows } from '../visual/rows.ts';
import { isSameDefinition } from './mergeItems.ts';

/**
 * What the merged model knows of the polyglot models that it follows. Where only one side has updated a definition, it is
 * as that side has it, even if all that came with it was deleted there. Where both have, it is the left side's if nothing
 * of what shows it was taken from the right side.
 */
export const joinPolyglotDefinitions = (
  { left, right, root, base }: Comparison,
  decisions: Decisions,
): Definitions | undefined => {
  const ofLeft = left.model.vodaravoDefinitions;
  const ofRight = right.model.vodaravoDefinitions;
  if (!ofLeft || !ofRight) return ofRight ?? ofLeft;

  const before = indexById(base?.model.vodaravoDefinitions?.properties);
  const former = indexById(ofLeft.properties);
  const current = indexById(ofRight.properties);
  const taken = findTaken(root, decisions);
  const choose = (definition: Definition): Definition => {
    const { id } = definition;
    const [own, known] = [former.get(id), before.get(id)];
    if (!own) return definition;
    const isFromRight = taken.has(id) || isSameDefinition(own, known);
    return isFromRight && !isSameDefinition(definition, known) ? definition : own;
  };
  const more = ofLeft.properties?.filter(({ id }) => !current.has(id)) ?? [];
  return { ...ofRight, properties: [...mapList(ofRight.properties ?? [], choose), ...more] };
};

/** The definitions of objects of which anything comes from the right side. */
const findTaken = (root: ComparedRow, decisions: Decisions): ReadonlySet<Id> => {
  const taken = new Set<Id>();
  const visit = (row: ComparedRow): void => {
    const { stored } = row;
    if (stored && takesRight(decisions, row))
      for (const item of [stored.left, stored.right]) if (item?.ref) taken.add(item.ref);
    getOwnRows(row).forEach(visit);
  };
  visit(root);
  return taken;
};

const takesRight = (decisions: Decisions, row: ComparedRow): boolean => {
  const { types, left, right, movedTo, properties } = row;
  if (movedTo !== undefined) return false;

  const isTaken =
    left && right
      ? (types.includes('moved') && getMoveResolution(decisions, row)) ||
        properties.some(({ key }) => getPropertyResolution(decisions, row, key) !== 'left')
      : types.length > 0 && getDifferenceResolution(decisions, row) === (right !== undefined);
  return isTaken || getOwnRows(row).some((child) => takesRight(decisions, child));
};

export const joinPolyglotLinks = (left: Model, right: Model): Model['vodaravoModelPaths'] => {
  const known = new Set(right.vodaravoModelPaths?.map(({ vodaravoModelPath }) => vodaravoModelPath));
  const more = left.vodaravoModelPaths?.filter(({ vodaravoModelPath }) => !known.has(vodaravoModelPath)) ?? [];
  return more.length > 0 ? [...(right.vodaravoModelPaths ?? []), ...more] : right.vodaravoModelPaths;
};
