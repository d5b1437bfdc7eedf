import type { Sliced } from '../../common/breathe.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { Document } from '../../model/document.ts';
import type { TreeItem } from '../../model/field.ts';
import { getNewGuid, type Id } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import { mapFields } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { itemLists } from '../../model/modelParts.ts';
import { replaceIdsByMap } from '../../model/replaceIds.ts';
import type { Comparison } from '../visual/comparison.ts';
import { takeSide } from '../visual/decisions.ts';
import { mergeModels } from '../merging/mergeModels.ts';

/** The right model. With `keepsDeleted`, what only the left one has is in it too, deactivated. */
export function* createMergedModel(comparison: Comparison, { keepsDeleted = false } = {}): Sliced<Document> {
  const { model, layout } = keepsDeleted ? yield* mergeWithDeleted(comparison) : comparison.right;
  const named = { ...model, modelName: getTargetText(comparison.target, 'MODAL_WINDOW___MERGE_MODEL_NAME') };
  return { model: replaceIdsByMap({ [model.id]: getNewGuid() }, named), layout };
}

function* mergeWithDeleted(comparison: Comparison): Sliced<Document> {
  const deleted = comparison.differences.filter(
    ({ types, elsewhere }) => types.includes('deleted') && elsewhere === undefined,
  );
  const decisions = new Map(takeSide(comparison, 'right'));
  for (const { key } of deleted) decisions.delete(key);
  const { model, layout } = yield* mergeModels(comparison, decisions);
  return { model: deactivate(model, new Set(deleted.flatMap(({ path }) => path.at(-1) ?? []))), layout };
}

const deactivate = (model: Model, ids: ReadonlySet<Id>): Model => {
  const change = <Item extends TreeItem>(item: Item): Item =>
    ids.has(item.id) ? { ...item, isActivated: false } : item;
  const lists = itemLists.flatMap((name) =>
    model[name] ? [[name, mapList(model[name] as readonly TreeItem[], change)]] : [],
  );
  return mapFields({ ...model, ...Object.fromEntries(lists) }, change);
};
