import type { Entity } from '../../../../model/entity.ts';
import type { Field, TreeItem } from '../../../../model/field.ts';
import type { Id } from '../../../../model/ids.ts';
import { indexById } from '../../../../model/indexById.ts';
import { mapList } from '../../../../model/lists.ts';
import { nameInSmallLetters } from '../../../../modelling/items/idToNames.ts';
import { describeObject } from '../describeTable.ts';
import type { DdlJob } from '../provider.ts';
import { renameInQueries } from '../renameInQueries.ts';
import type { Jobs } from './jobs.ts';
import type { Surroundings } from './viewStates.ts';

/**
 * The old model with the names that everything has as long as nothing is deleted. Old views can be created from it after
 * all other changes.
 */
export const createJobForNow = (
  { old, standing, renamed, present }: Jobs,
  { isLate, changes }: Surroundings,
  displaced: ReadonlySet<Id>,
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
  const { collections = [], views = [] } = standing.model;
  const isThere = ({ id }: TreeItem): boolean => !displaced.has(id);
  // Views that others read may be among the tables.
  const nameSource = (source: Entity): Entity => {
    const view = indexById(views).get(source.id);
    const table = indexById(renamed.model.collections).get(source.id);
    return view ? source : nameTable(table ?? source);
  };
  const model = {
    ...renamed.model,
    collections: collections.filter(isThere).map(nameSource),
    views: views.filter(isThere),
  };
  return { ...renamed, model: renameInQueries(model, old.model) };
};
