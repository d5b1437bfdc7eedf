import type { Entity } from '../../../../model/entity.ts';
import type { Field } from '../../../../model/field.ts';
import { indexById } from '../../../../model/indexById.ts';
import { mapList } from '../../../../model/lists.ts';
import { nameInSmallLetters } from '../../../../modelling/items/idToNames.ts';
import { describeObject } from '../describeTable.ts';
import type { DdlJob } from '../provider.ts';
import type { Jobs } from './jobs.ts';
import type { Surroundings } from './viewStates.ts';

/**
 * The old model with the names that everything has as long as nothing is deleted. So it describes the old foreign keys and
 * views that come back after all other changes.
 */
export const createJobForNow = (
  { standing, renamed, present }: Jobs,
  { isLate, changes }: Pick<Surroundings, 'isLate' | 'changes'>,
): DdlJob => {
  const nameTable = (table: Entity): Entity => {
    const before = indexById(standing.model.collections).get(table.id);
    const now = indexById(present.model.collections).get(table.id);
    // What is dropped or deactivated keeps its old name.
    if (!now || !before || !changes.has(table.id)) return before ?? table;
    const object = describeObject(present, now);
    if (isLate(object, new Set())) return before;
    const nameField = (field: Field): Field =>
      isLate(object, new Set([nameInSmallLetters(field)]))
        ? (indexById(before.properties).get(field.id) ?? field)
        : field;
    return { ...table, properties: mapList(table.properties ?? [], nameField) };
  };
  return { ...renamed, model: { ...renamed.model, collections: mapList(renamed.model.collections ?? [], nameTable) } };
};
