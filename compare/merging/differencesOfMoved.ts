/*
 * Carries a side's overrides on references over to the places that fields have in the merged
 * definitions. It first finds the definitions that one side still has as in the base while the
 * merged model has them changed. Then it walks the merged trees, and for each reference to such a
 * definition it merges that side's misplaced entries into the reference's own difference. Without
 * a base, or when no side is behind, the model comes back as it was.
 */
import type { Definition, ReferenceDiff, ReferenceDiffEntry, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapFieldsBelow, mapTrees } from '../../model/mapFields.ts';
import { mergeThreeWay } from '../../model/mergeThreeWay.ts';
import type { Model } from '../../model/model.ts';
import { findPlace, listMisplaced } from '../../modelling/external/fitUsers.ts';
import { filterRedundantReferenceDiff, updateReferenceDiffByPath } from '../../modelling/references/editDiff.ts';
import type { Comparison, Decisions } from '../visual/comparison.ts';
import { isSameDefinition } from './mergeItems.ts';
import { indexItems } from '../visual/shownItems.ts';

/**
 * One side may have updated a definition from its file, in which fields have moved. What the other side has said of these
 * fields where it uses the definition goes along, as if it had updated that, too.
 */
export const withDifferencesOfMoved = (
  { base, left, right, differences }: Comparison,
  decisions: Decisions,
  model: Model,
): Model => {
  if (!base) return model;
  const merged = indexDefinitions(model);
  const known = indexDefinitions(base.model);
  /** The sides that still have the former version of a definition, by its id. */
  const behind = new Map(
    [left.model, right.model].flatMap((side) =>
      [...indexDefinitions(side)].flatMap(([id, own]) => {
        // A definition missing from the base or from the merged model is skipped, as there is no
        // move to follow.
        const [before, now] = [known.get(id), merged.get(id)];
        return before && now && isSameDefinition(before, own) && !isSameDefinition(before, now) ? [[id, side]] : [];
      }),
    ),
  );
  if (behind.size === 0) return model;

  /** What a person decides. */
  const asked = new Set(
    differences.flatMap(({ key, path, item, isConflict }) =>
      isConflict || decisions.get(key)?.isWhole ? path.map((above) => `${above} ${item.id}`) : [],
    ),
  );
  const follow = <Item extends TreeItem>(item: Item): Item => {
    const definition = merged.get(item.ref ?? '');
    const side = behind.get(item.ref ?? '');
    if (!definition || !side) return item;

    const listSaid = (version: Model): readonly ReferenceDiffEntry[] => {
      const reference = indexItems(version).get(item.id)?.item;
      // If this version refers to another definition, its entries describe other fields and don't
      // count.
      return reference?.ref === item.ref ? listMisplaced(reference?.referenceDiff, definition) : [];
    };
    const [before, now] = [listSaid(base.model), listSaid(side)];
    // Ids from the base count too: an entry the side has removed since is in `before` only, and
    // the removal must be merged as well.
    const ids = new Set([...before, ...now].map(({ id }) => id).filter((id) => !asked.has(`${item.id} ${id}`)));
    const referenceDiff = [...ids].reduce<ReferenceDiff>((difference, id) => {
      // With x in `before` but not in `now`, theirs is just { id: x }, which tells the merge that
      // the side dropped its changes.
      const theirs = indexById(now).get(id) ?? { id };
      const path = findPlace(definition, theirs);
      const update = <Entry extends ReferenceDiff>(ours: Entry): Entry =>
        mergeThreeWay<ReferenceDiff>({
          base: indexById(before).get(id) ?? { id },
          ours: { id, ...ours },
          theirs,
        }) as Entry;
      // A field that has no place in the merged definition leaves the difference as it is.
      return path ? updateReferenceDiffByPath({ difference, path, definition, update }) : difference;
    }, item.referenceDiff ?? {});
    return ids.size > 0 ? filterRedundantReferenceDiff({ ...item, referenceDiff }) : item;
  };
  return mapTrees(model, (item) => mapFieldsBelow(follow(item), follow));
};

/**
 * If both blocks have the same id, the later one, `vodaravoDefinitions`, wins.
 */
const indexDefinitions = ({ externalDefinitions, vodaravoDefinitions }: Model): ReadonlyMap<Id, Definition> =>
  new Map(
    [externalDefinitions, vodaravoDefinitions].flatMap((block) =>
      (block?.properties ?? []).map((each) => [each.id, each]),
    ),
  );
