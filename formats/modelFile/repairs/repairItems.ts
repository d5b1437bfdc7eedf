import type { TargetConfigs } from '../../../config/target.ts';
import { getNewGuid } from '../../../model/ids.ts';
import { mapList } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { definitionBlocks, itemLists } from '../../../model/modelParts.ts';
import { omit } from '../../../model/objects.ts';
import { canHaveMode } from '../../../modelling/fieldTypes/fieldTypes.ts';

/** Gives ids to items without one, and takes modes from fields that can't have any. */
export const repairItems = (model: Model, target: TargetConfigs): Model =>
  repairMembers(model, [...itemLists, ...definitionBlocks], (item) => repairItem(item, target));

type Item = Readonly<Record<string, unknown>>;

const repairItem = (item: Item, target: TargetConfigs): Item => {
  const { id, mode, type } = item;
  const identified = id ? item : { ...item, id: getNewGuid() };
  const isModeWrong = mode !== undefined && type !== undefined && type !== 'reference' && !hasMode(item, target);

  return repairMembers(
    isModeWrong ? omit(identified, ['mode']) : identified,
    ['properties', 'definitions', 'multipleTypes'],
    (below) => repairItem(below, target),
  );
};

const hasMode = ({ type, childType, physicalType }: Item, target: TargetConfigs): boolean =>
  [childType ?? type, physicalType].some((name) => typeof name === 'string' && canHaveMode(target, name));

/** Repairs what lists and blocks hold. */
const repairMembers = <Holder extends object>(
  holder: Holder,
  keys: readonly string[],
  repair: (item: Item) => Item,
): Holder => {
  let repaired = holder;
  for (const key of keys) {
    const member = Reflect.get(holder, key) as Item | Item[] | undefined;
    if (member === undefined) continue;

    const changed = Array.isArray(member) ? mapList(member, repair) : repair(member);
    if (changed !== member) repaired = { ...repaired, [key]: changed };
  }
  return repaired;
};
