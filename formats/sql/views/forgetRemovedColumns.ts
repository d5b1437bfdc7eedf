import { mapValues } from '../../../common/records.ts';
import { indexById } from '../../../model/indexById.ts';
import { without } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { extendDigest, getSourceNotes, withSourceNotes } from '../../../model/sourceDigest.ts';
import { isThere } from '../../../modelling/navigation.ts';
import { note } from '../../reading/objectNotes.ts';
import { hasQuery } from './updateQueriesAfterEdit.ts';

/**
 * The model without notes of the columns that people have taken out of its views. Views that have only lost a column with
 * their table still have these, and get it back when a source brings it back there.
 */
export const forgetRemovedColumns = (model: Model, before: Model): Model => {
  if (model.views === before.views) return model;
  const forgotten = (model.views ?? []).flatMap((view) => {
    const { properties: columns = [] } = indexById(before.views).get(view.id) ?? {};
    if (columns === view.properties || !hasQuery(view)) return [];
    const removed = without(
      columns,
      ({ id, refIdPath }) => indexById(view.properties).has(id) || !refIdPath || !isThere(model, refIdPath),
    );
    if (removed.length === 0) return [];
    const statements = removed.map(({ id }) => note(`id ${id}`, undefined));
    return [[view.id, mapValues(getSourceNotes(model, view.id), (text) => extendDigest(text, statements))] as const];
  });
  return withSourceNotes(model, forgotten);
};
