import { getWrittenDialect } from '../../config/writtenDialect.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { changeByIds, mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, isBlank, isRecord, listRows, omit, textOrEmpty, withChanges } from '../../model/objects.ts';
import { getLostNames, withNote } from '../../model/systemData.ts';
import type { View } from '../../model/view.ts';
import type { ModelOfTarget } from '../../modelling/edits/modelOfTarget.ts';
import { asOwnItem } from '../../modelling/polyglot/asOwnItem.ts';
import { findLostInFilter, findLostInPipeline } from '../mongoDb/pipeline/lostPaths.ts';
import { hasPipelines } from '../mongoDb/pipeline/updateView.ts';
import { findLostColumn } from '../sql/writing/lostColumns.ts';

interface Chosen {
  readonly entityIds: ReadonlySet<Id>;
  readonly isChosen: (view: View) => boolean;
}

/**
 * Notes which names in its computed columns, in the filters of its indexes and in its pipelines the model doesn't have.
 * That follows from the present model alone. So it is found anew after every edit, every merge and whenever a file is
 * opened, and no file has it.
 * @param chosen what may have changed. Without it, the whole model is looked at.
 */
export const noteLostNames = ({ target, model }: ModelOfTarget, chosen?: Chosen): Model => {
  const { collections, views } = model;
  const note = (entity: Entity): Entity => noteInEntity({ target, model }, entity);
  const noteInView = (view: View): View =>
    !chosen || chosen.isChosen(view) ? withLostNames(view, findLostInPipeline(model, view)) : view;
  return withChanges(model, {
    ...(collections && {
      collections: chosen ? changeByIds(collections, chosen.entityIds, note) : mapList(collections, note),
    }),
    ...(views && hasPipelines(target) && { views: mapList(views, noteInView) }),
  });
};

const withLostNames = (view: View, lost: readonly string[]): View =>
  lost.join() === getLostNames(view).join() ? view : withNote(view, 'lostNames', lost);

const noteInEntity = ({ target, model }: ModelOfTarget, entity: Entity): Entity => {
  const isSql = getWrittenDialect(target) !== undefined;
  const noteInField = (field: Field): Field => {
    const expression = isSql ? textOrEmpty(field['expression']) : '';
    if (!expression.trim() && !field.quorvelanMeta?.lostColumn) return field;
    const lost = expression.trim() ? findLostColumn(expression, asOwnItem(model, entity)) : undefined;
    return lost === field.quorvelanMeta?.lostColumn ? field : withNote(field, 'lostColumn', lost);
  };
  const noteInIndex = (index: Row): Row => {
    // A damaged file may have anything there.
    if (!isRecord(index)) return index;
    const filter = textOrEmpty(index['partialFilterExpression']);
    const lost = filter.trim() ? findLostInFilter(model, entity.id, filter) : [];
    if (
      lost.join() ===
      listRows(index['lostNames'])
        .map(({ name }) => name)
        .join()
    )
      return index;
    return lost.length > 0 ? { ...index, lostNames: lost.map((name) => ({ name, isLost: true })) } : withoutNote(index);
  };
  const noteIn = <Item extends TreeItem>(item: Item): Item => {
    const indexes = getProperty(item, 'indexes');
    return withChanges<TreeItem>(item, {
      ...(item.properties && { properties: mapList(item.properties, noteInField) }),
      ...(Array.isArray(indexes) && { indexes: mapList(indexes as readonly Row[], noteInIndex) }),
    }) as Item;
  };
  const { referenceDiff } = entity;
  return withChanges(noteIn(entity), {
    ...(referenceDiff && { referenceDiff: noteIn(referenceDiff as TreeItem) as typeof referenceDiff }),
  });
};

/** An entity or a view as it is stored: what follows from the model is in no file. */
export const withoutLostNames = <Item extends TreeItem>(item: Item): Item => {
  const { properties } = item;
  const indexes = getProperty(item, 'indexes');
  const own = isBlank(item.pipeline) ? item : withNote(item, 'lostNames', undefined);
  return withChanges<TreeItem>(own, {
    ...(properties && { properties: mapList(properties, (field) => withNote(field, 'lostColumn', undefined)) }),
    ...(Array.isArray(indexes) && { indexes: mapList(indexes as readonly Row[], withoutNote) }),
  }) as Item;
};

const withoutNote = (index: Row): Row => (isRecord(index) && 'lostNames' in index ? omit(index, ['lostNames']) : index);

type Row = Readonly<Record<string, unknown>>;
