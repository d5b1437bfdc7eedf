import type { Field, TreeItem } from '../../../model/field.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { textOrEmpty } from '../../../model/objects.ts';
import type { View } from '../../../model/view.ts';
import { nameInSmallLetters } from '../../../modelling/items/idToNames.ts';
import { asOwnItem } from '../../../modelling/polyglot/asOwnItem.ts';
import { getReferenceNames } from '../../../modelling/references/referenceNames.ts';
import { findSourcesOfView } from '../writing/renameInQueries.ts';
import { pairFields, type ReadColumns, readColumns } from './queryColumns.ts';

export interface ReadView extends ReadColumns {
  /** For each column of the query, the field that the view has for it. */
  readonly fields: readonly (Field | undefined)[];
}

/** Reads the query of a view, and finds out what each of its fields shows. In a derived model, too. */
export const readView = (model: Model, view: View): ReadView | undefined => {
  const read = readColumns(textOrEmpty(view.selectStatement), (source) => findSourcesOfView(model, view, source));
  if (!read) return undefined;
  const stored = indexById(view.properties);
  const pairs = pairFields(read.columns ?? [], listShownFields(model, view));
  return { ...read, fields: pairs.map((field) => field && stored.get(field.id)) };
};

/** The fields of a view with paths as an ordinary model has them: those of a derived one lead through definitions. */
export const listShownFields = (model: Model, view: View): readonly Field[] => asOwnItem(model, view).properties ?? [];

interface Versions {
  readonly before: Model;
  readonly model: Model;
}

/**
 * A view or table from before an edit, whose fields have the ids that they have now. A conversion gives them others, and
 * changes nothing else: a new field with the name of one that is gone is that one, unless it shows something else.
 */
export const withPresentIds = <Item extends TreeItem>(old: Item, now: TreeItem, { before, model }: Versions): Item => {
  const former = indexById(old.properties);
  const present = indexById(now.properties);
  const isNew = (now.properties ?? []).filter(({ id }) => !former.has(id));
  if (isNew.length === 0 || old.properties?.every(({ id }) => present.has(id))) return old;

  const nameShown = (version: Model, { refIdPath }: Field): string =>
    refIdPath ? getReferenceNames(version, refIdPath).join('/').toLowerCase() : '';
  const byName = new Map(isNew.map((field) => [nameInSmallLetters(field), field]));
  const findId = (field: Field): Id => {
    const same = present.has(field.id) ? undefined : byName.get(nameInSmallLetters(field));
    return same && nameShown(before, field) === nameShown(model, same) ? same.id : field.id;
  };
  return { ...old, properties: old.properties?.map((field) => ({ ...field, id: findId(field) })) };
};
