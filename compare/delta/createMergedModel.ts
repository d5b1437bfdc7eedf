import type { Sliced } from '../../common/breathe.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Document } from '../../model/document.ts';
import type { Entity } from '../../model/entity.ts';
import type { TreeItem } from '../../model/field.ts';
import { getNewGuid, type Id, type IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { changeByIds, mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { itemLists } from '../../model/modelParts.ts';
import { getProperty, listRows } from '../../model/objects.ts';
import { replaceIdsByMap } from '../../model/replaceIds.ts';
import { changeFields } from '../../modelling/edits/fieldTree.ts';
import { type KeyRow, mapKeyRows } from '../../modelling/keys/keyLinks.ts';
import { toLostPart } from '../../modelling/keys/lostParts.ts';
import { markKeyFields } from '../../modelling/keys/markKeyFields.ts';
import type { Comparison } from '../visual/comparison.ts';
import { takeSide, withLeftOut } from '../visual/decisions.ts';
import { hasLostPart } from '../merging/keepKeysWhole.ts';
import { mergeModels } from '../merging/mergeModels.ts';

/** The right model. With `keepsDeleted`, what only the left one has is in it too, deactivated. */
export function* createMergedModel(comparison: Comparison, { keepsDeleted = false } = {}): Sliced<Document> {
  const { model, layout } = keepsDeleted ? yield* mergeWithDeleted(comparison) : comparison.right;
  const named = { ...model, modelName: getTargetText(comparison.target, 'MODAL_WINDOW___MERGE_MODEL_NAME') };
  return { model: replaceIdsByMap({ [model.id]: getNewGuid() }, named), layout };
}

function* mergeWithDeleted(comparison: Comparison): Sliced<Document> {
  // What a diagram view no longer shows is still in the model. Its rows there have keys of their own.
  const deleted = comparison.differences.filter(
    ({ key, path, types, elsewhere }) => types.includes('deleted') && elsewhere === undefined && key === path.join('/'),
  );
  const decisions = new Map(takeSide(withLeftOut(comparison), 'right'));
  for (const { key } of deleted) decisions.delete(key);
  const { model, layout } = yield* mergeModels(comparison, decisions);
  const paths = deleted.map(({ path }) => path);
  const ids = new Set(paths.flatMap((path) => path.at(-1) ?? []));
  const { target, left } = comparison;
  const keepKeys = (entity: Entity): Entity => {
    const former = indexById(left.model.collections).get(entity.id);
    const present = loseFromKeys(target, entity, ids);
    return former && former !== entity ? keepRows(target, present, former) : present;
  };
  const { collections } = model;
  const whole = collections ? { ...model, collections: mapList(collections, keepKeys) } : model;
  return { model: deactivate(whole, paths), layout };
}

/** Indexes, and all else that can be switched off by itself, stay as they were before they or their columns went. */
const keepRows = (target: TargetConfigs, entity: Entity, former: Entity): Entity => {
  const structure = getConfigStructureByItemAndCategory({ target, item: entity, category: 'collection' });
  const lists = structure.filter((list) => list.structure?.some(({ fieldKeyword }) => fieldKeyword === 'isActivated'));
  const changes = lists.flatMap(({ fieldKeyword: keyword = '' }) => {
    const rows = listRows(getProperty(entity, keyword));
    const before = listRows(getProperty(former, keyword)).filter((row) => !hasLostPart(row));
    const present = new Set(rows.filter((row) => !hasLostPart(row)).map(({ id }) => id));
    const lost = before.filter(({ id }) => !present.has(id)).map((row) => ({ ...row, isActivated: false }));
    const isKept = ({ id }: Row): boolean => !lost.some((row) => getProperty(row, 'id') === id);
    return lost.length > 0 ? [[keyword, [...rows.filter(isKept), ...lost]] as const] : [];
  });
  return changes.length > 0 ? { ...entity, ...Object.fromEntries(changes) } : entity;
};

type Row = Readonly<Record<string, unknown>>;

/**
 * What is only kept deactivated is gone for the keys of its table. Where a person deactivates a column, scripts
 * write its keys without it, but nobody has asked for such a key here.
 */
const loseFromKeys = (target: TargetConfigs, item: Entity, ids: ReadonlySet<Id>): Entity => {
  const change = (row: KeyRow): KeyRow =>
    row.keyId && ids.has(row.keyId) ? (toLostPart(target, item, row) ?? row) : row;
  const entity = mapKeyRows({ target, item, category: 'collection', change });
  return markKeyFields({ target, entity, before: item });
};

/** What a table shows of another model's definition is only switched off there, and not where others show it, too. */
const deactivate = (model: Model, paths: readonly IdPath[]): Model => {
  const change = <Item extends TreeItem>(item: Item): Item => ({ ...item, isActivated: false });
  const { objects = [], fields = [] } = Object.groupBy(paths, ({ length }) => (length === 1 ? 'objects' : 'fields'));
  const ids = new Set(objects.flat());
  const lists = itemLists.flatMap((name) =>
    model[name] ? [[name, changeByIds(model[name] as readonly TreeItem[], ids, change)]] : [],
  );
  return changeFields(
    { ...model, ...Object.fromEntries(lists) },
    fields.map((path) => ({ path, change })),
  );
};
