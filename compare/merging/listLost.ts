import type { Id } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import { collectIds } from '../../model/replaceIds.ts';
import { changeObjects } from '../../modelling/polyglot/links.ts';
import { getCopyId } from '../../modelling/polyglot/separateObjects.ts';
import type { ComparedRow, Comparison } from '../visual/comparison.ts';
import { getOwnRows } from '../visual/rows.ts';
import { openReference } from '../visual/shownItems.ts';

/**
 * What both sides have, and the merged model doesn't. Each side has it in another place, and neither of these is left:
 * one may lie in a table that was left out, the other in a column that now has another type. The rows are those in which
 * the left side has it.
 */
export const listLost = (comparison: Comparison, merged: Model): readonly ComparedRow[] => {
  const places = { left: new Map<Id, ComparedRow>(), right: new Map<Id, ComparedRow>() };
  const visit = (row: ComparedRow): void => {
    const { category, left, right, types, goesWith, movedTo, stored } = row;
    if (category === 'heading' || (left && right)) getOwnRows(row).forEach(visit);
    else if (movedTo === undefined && (types.length > 0 || goesWith)) {
      const side = left ? 'left' : 'right';
      for (const id of collectIds(stored?.[side] ?? row[side])) places[side].set(id, row);
    }
  };
  visit(comparison.root);
  const shared = [...places.left].filter(([id]) => places.right.has(id));
  if (shared.length === 0) return [];

  // What a polyglot model defines is there where a derived object shows it.
  const shown = changeObjects(merged, (objects) => mapList(objects, (object) => openReference(object, merged).item));
  const present = collectIds(omit(shown, ['vodaravoDefinitions']));
  // What both sides have in a place that was taken is there as a copy once.
  const holderIds = ['', ...(merged.vodaravoDefinitions?.properties ?? []).map(({ id }) => id)];
  const isThere = (id: Id): boolean =>
    present.has(id) || holderIds.some((holderId) => present.has(getCopyId(id, holderId)));
  return [...new Set(shared.flatMap(([id, row]) => (isThere(id) ? [] : row)))];
};
