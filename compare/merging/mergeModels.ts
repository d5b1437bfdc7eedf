import type { Sliced } from '../../common/breathe.ts';
import { followMergedNames } from '../../formats/following/followNames.ts';
import type { Document } from '../../model/document.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { restorePublishedIds } from '../../modelling/items/publishedItems.ts';
import { renameInReferences } from '../../modelling/names/renameInReferences.ts';
import { isReference } from '../../modelling/navigation.ts';
import { followKeyTypes } from '../../modelling/relationships/followKeys.ts';
import type { ComparedRow, Comparison, Decisions } from '../visual/comparison.ts';
import { assembleModel } from './assembleModel.ts';
import { separateCopies } from '../visual/movedCopies.ts';
import { getDifferenceResolution, getPropertyResolution, withLeftOut } from '../visual/decisions.ts';
import { withDifferencesOfMoved } from './differencesOfMoved.ts';
import { followCardinalities } from './followCardinalities.ts';
import { keepDenormalizedMarks } from './keepDenormalizedMarks.ts';
import { keepResting } from './keepResting.ts';
import { keepValidatorsOnServer } from './keepValidatorsOnServer.ts';
import { mergeLayouts } from './mergeLayouts.ts';
import { getOwnRows } from '../visual/rows.ts';
import { separateDefinitions } from './separateIds.ts';
import { makeConsistent } from './makeConsistent.ts';
import { contentDecidingKeys } from '../visual/typeChanges.ts';

/** The model that the decisions make of both. It can be saved and opened as it is. */
export function* mergeModels(shown: Comparison, decisions: Decisions): Sliced<Document> {
  const comparison = withLeftOut(shown);
  const { target, left, right, root } = comparison;
  const gone = new Set(listLostObjects(root, decisions));
  const standIns = findStandIns(root, decisions);
  // Objects that weren't taken are removed from a whole model, as if a person had deleted them there. So are fields, but
  // a definition stays while an entity stands for it.
  const isKept = (row: ComparedRow): boolean =>
    getDifferenceResolution(decisions, row) ||
    (isObject(row) ? row.elsewhere === undefined || isNowhere(decisions, row) : standIns.has(nameDefinition(row.path)));
  const sides = [left.model, right.model] as const;
  const assembled = yield* assembleModel(comparison, { decisions, isKept });
  const model = restorePublishedIds(withDifferencesOfMoved(comparison, decisions, assembled), sides);
  const hasOtherPlaces = comparison.differences.some(
    ({ elsewhere, properties }) =>
      elsewhere !== undefined || properties.some(({ key }) => contentDecidingKeys.has(key)),
  );
  const consistent = yield* makeConsistent({
    target,
    model,
    gone,
    hasOtherPlaces,
    sides,
    base: comparison.base?.model,
  });
  const resting = keepResting(consistent, sides, comparison.base?.model);
  const marked = keepValidatorsOnServer(keepDenormalizedMarks(resting, sides, comparison.base?.model), shown);
  yield;
  // References and texts repeat names, and come from either side.
  const changed = new Set(comparison.differences.flatMap((row) => [row.left?.id ?? row.item.id, row.item.id]));
  const named = renameInReferences(marked, changed);
  const { model: typed } = followKeyTypes({ target, model: named }, ...sides);
  const followed = followMergedNames({ target, model: typed, base: comparison.base?.model }, sides);
  const counted = followCardinalities({ target, model: followed }, sides);
  // Until here, each field has the same id as on both sides.
  return yield* mergeLayouts(comparison, separateDefinitions(separateCopies(counted, sides)));
}

/** The objects that only one side has and the merged model doesn't take. */
const listLostObjects = (root: ComparedRow, decisions: Decisions): readonly Id[] => {
  const lost: Id[] = [];
  const visit = (row: ComparedRow): void => {
    const isOneSided = isObject(row) && !(row.left && row.right) && row.movedTo === undefined;
    const isLost = isOneSided && !getDifferenceResolution(decisions, row);
    if (isLost && (row.elsewhere === undefined || isNowhere(decisions, row))) lost.push(row.item.id);
    getOwnRows(row).forEach(visit);
  };
  visit(root);
  return lost;
};

/** Whether an object that stands in another place on each side was taken in neither. One of its two rows says so. */
const isNowhere = (decisions: Decisions, row: ComparedRow): boolean =>
  row.left !== undefined &&
  !getDifferenceResolution(decisions, row) &&
  decisions.get(row.elsewhere ?? '')?.resolution === false;

/** The definitions that entities of the merged model stand for. */
const findStandIns = (root: ComparedRow, decisions: Decisions): ReadonlySet<string> => {
  const found = new Set<string>();
  const visit = (row: ComparedRow): void => {
    // A moved object has two rows. The one at its present place counts.
    if (row.movedTo !== undefined) return;
    if (row.category === 'collection') {
      const side = row.right && getPropertyResolution(decisions, row, 'refPath') !== 'left' ? 'right' : 'left';
      const entity = row.stored?.[side] ?? row[side] ?? row.item;
      // An entity that no longer refers to a definition may still name the one that it stood for.
      const refIdPath = isReference(entity) ? entity.refIdPath : undefined;
      if (refIdPath && ((row.left && row.right) || getDifferenceResolution(decisions, row)))
        found.add(nameDefinition(refIdPath));
    } else getOwnRows(row).forEach(visit);
  };
  visit(root);
  return found;
};

/** The path tells a definition from a field with the same id on the other side. */
const nameDefinition = (path: IdPath): string => path.slice(-2).join('/');

const isObject = ({ category }: ComparedRow): boolean => objects.has(category);

const objects: ReadonlySet<ComparedRow['category']> = new Set([
  'bucket',
  'collection',
  'view',
  'relationship',
  'graphConnection',
  'diagramView',
  'decorativeSymbol',
]);
