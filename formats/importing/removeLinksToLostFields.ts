import type { Sliced } from '../../common/breathe.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapFields } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import type { Place } from '../../model/treeWalks.ts';
import { convertReferenceToAttribute } from '../../modelling/convert/references.ts';
import { repairLinksInSlices } from '../../modelling/edits/repairLinks.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { renewIds } from '../../modelling/items/duplicate.ts';

/** The ids of everything below the item that its successor doesn't have. */
export const findLostFields = (before: TreeItem, after: TreeItem): readonly Id[] => {
  const kept = indexFields(after);
  return [...indexFields(before).keys()].filter((id) => !kept.has(id));
};

interface Loss {
  readonly target: TargetConfigs;
  /** The model before the import, which still has the fields. */
  readonly before: Model;
  readonly lost: ReadonlySet<Id>;
}

/**
 * Removes links to fields that an import has removed, in relationships, keys and views. References to such fields get
 * the content that they showed.
 */
export function* removeLinksToLostFields(model: Model, { target, before, lost }: Loss): Sliced<Model> {
  const isShownInView = (parent: TreeItem): boolean => indexById(model.views).has(parent.id);
  const resolve = (field: Field, { parent }: Required<Place>): Field =>
    field.refIdPath?.some((id) => lost.has(id)) && !isShownInView(parent)
      ? renewIds(convertReferenceToAttribute(target, field, before), { id: field.id }).item
      : field;
  const resolved = lost.size > 0 ? mapFields(model, resolve) : model;
  return yield* repairLinksInSlices({ target, model: resolved }, before);
}
