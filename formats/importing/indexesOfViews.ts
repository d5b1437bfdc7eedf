/*
 * Removes from the tables that were read each index, unless marked `lsi`, whose table and name
 * match a view in the model.
 */
import { mapList, without } from '../../model/lists.ts';
import { indexById } from '../../model/indexById.ts';
import type { ModelOfTarget } from '../../modelling/edits/modelOfTarget.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import type { ModelParts } from '../reading/reader.ts';

/** In DynamoDB, views are created as global indexes. What the model has as a view isn't read as an index besides. */
export const withoutIndexesOfViews = ({ target, model }: ModelOfTarget, parts: ModelParts): ModelParts => {
  if (target.target.link !== 'DYNAMODB' || !model.views?.length || !parts.collections) return parts;
  // As JSON, the pairs "a.b", "c" and "a", "b.c" stay different; joined by dots, they would be
  // equal.
  const nameOf = (table: string, index: unknown): string => JSON.stringify([table, index]);
  const known = new Set(
    model.views.flatMap((view) => {
      const table = indexById(model.collections).get(view.viewOn ?? '');
      // A view whose table isn't found adds no name, so it hides no index.
      return table ? nameOf(getNameInDatabase(table), getNameInDatabase(view)) : [];
    }),
  );
  const collections = mapList(parts.collections, (table) => {
    const rows = table.indexes ?? [];
    const indexes = without(rows, ({ lsi, name }) => !lsi && known.has(nameOf(getNameInDatabase(table), name)));
    // A table that loses nothing stays the same object.
    return indexes.length === rows.length ? table : { ...table, indexes };
  });
  return { ...parts, collections };
};
