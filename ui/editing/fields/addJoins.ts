/*
 * Adds joins to views: a lookup stage for a view with a pipeline, and a subquery for a duality
 * view, whose joined table can be exchanged later. Both ways of adding build the new field from
 * the current state first, then insert it through `editFields` and select it by the id it already
 * has. Exchanging the table only changes a field in its place and leaves the selection alone.
 */
import { parseJsonText } from '../../../common/parseJson.ts';
import { createLookup } from '../../../formats/mongoDb/pipeline/readPipeline.ts';
import type { Field } from '../../../model/field.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { isRecord } from '../../../model/objects.ts';
import { changeField, getChildren, insertFields, type Placing } from '../../../modelling/edits/fieldTree.ts';
import { getNameInDatabase } from '../../../modelling/items/idToNames.ts';
import { getField } from '../../../modelling/items/newFields.ts';
import { getDocumentPath } from '../../../modelling/keys/documentPaths.ts';
import { applyNamingOptions } from '../../../modelling/names/coupledNames.ts';
import { createNameChecker } from '../../../modelling/names/uniqueNames.ts';
import { defineDialog } from '../../frame/dialogs/dialogs.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { findPlaceInView } from './addFieldsToView.ts';
import { editFields } from './editFields.ts';
import { selectFields } from './selectFields.ts';

export interface Lookup {
  /** The entity whose documents join. */
  readonly from: Id;
  /**
   * Both fields are paths of ids here. They become names joined by dots only when the stage is
   * created.
   */
  readonly localField: IdPath;
  readonly foreignField: IdPath;
  /** The name of the array that holds them. */
  readonly as: string;
}

export const lookupForm = defineDialog<{ readonly viewId: Id }, Lookup>('lookupForm');

/** Gives a view with a pipeline the matching documents of another collection, with all their fields. */
export const addLookupToView = ({
  viewId,
  from,
  localField,
  foreignField,
  as,
}: Lookup & { readonly viewId: Id }): Thunk =>
  function addLookupToViewAction(dispatch, getState) {
    const { mainModel: model } = getState();
    const view = indexById(model.views).get(viewId);
    const entity = indexById(model.collections).get(from);
    // If the view or the entity isn't in the model, nothing is dispatched.
    if (!view || !entity) return;

    // The names `address` and `city` give `address.city`; a path that can't be resolved gives an
    // empty text.
    const nameOf = (path: IdPath): string => getDocumentPath(model, path)?.names.join('.') ?? '';
    // The view is passed with the bucket of the joined entity, in a copy made for this call, so
    // the view in the model keeps its own. The name of the array is checked against the fields
    // that the view already has.
    const lookup = createLookup(
      { target: getTarget(getState()), model, view: { ...view, bucketId: entity.bucketId } },
      {
        from: getNameInDatabase(entity),
        localField: nameOf(localField),
        foreignField: nameOf(foreignField),
        as: createNameChecker({ fieldKeyword: 'name', siblings: view.properties })(as),
      },
    );
    dispatch(editFields([[viewId]], (editing) => insertFields(editing.model, { parentPath: [viewId] }, [lookup])));
    dispatch(selectFields([[viewId, lookup.id]]));
  };

interface NewSubquery {
  /** The duality view, or a field in it. */
  readonly path: IdPath;
  readonly placing: Placing;
  /** The table that it joins. */
  readonly entityId: Id;
}

export const addJoinSubqueryToView = ({ path, placing, entityId }: NewSubquery): Thunk =>
  function addJoinSubqueryToViewAction(dispatch, getState) {
    const { mainModel: model, options } = getState();
    // The parent found here can differ from `path`: a place inside of a shown field moves beside
    // that field, and one in a join that gives a list moves into the list's item. Siblings,
    // insertion and selection all have to use this parent.
    const place = findPlaceInView(model, path, placing);
    // `||` also replaces an empty name, not just a missing entity.
    const name = indexById(model.collections).get(entityId)?.collectionName || 'New JSON key';
    const created = getField({
      target: getTarget(getState()),
      type: 'joinSubquery',
      siblings: getChildren(model, place.parentPath),
      data: { name, subtype: 'object', joinedCollectionRefIdPath: [entityId], properties: [] },
    });
    const subquery = applyNamingOptions(created, 'name', options.namingConvention);

    dispatch(editFields([place.parentPath], (editing) => insertFields(editing.model, place, [subquery])));
    dispatch(selectFields([[...place.parentPath, subquery.id]]));
  };

/** The fields of the former table that the subquery showed are removed. */
export const setDualityViewJoinSubqueryChildTable = ({
  path,
  value,
}: {
  readonly path: IdPath;
  /**
   * JSON text of an object with the path of the table, such as
   * `{"joinedCollectionRefIdPath":["orders"]}`. Anything without an array there throws before the
   * model is touched.
   */
  readonly value: string;
}): Thunk =>
  function setChildTableAction(dispatch) {
    const chosen = parseJsonText(value);
    const joined: unknown = isRecord(chosen) ? chosen['joinedCollectionRefIdPath'] : undefined;
    if (!Array.isArray(joined))
      throw new Error(`Received invalid value when setting child table to join subquery. Value: ${value}`);

    // Array items stay and are emptied in turn, so a subquery that gives a list is still a list,
    // whose item has lost its fields. Without an item, `properties` becomes an empty array.
    const empty = (field: Field): Field => ({
      ...field,
      properties: field.properties?.filter(({ arrayItem }) => arrayItem).map(empty) ?? [],
    });
    // The paths are compared as texts, since two arrays with the same ids aren't equal by `===`.
    // Choosing the present table again returns the same object and so keeps its fields.
    const change = (subquery: Field): Field =>
      String(subquery.joinedCollectionRefIdPath) === String(joined)
        ? subquery
        : { ...empty(subquery), joinedCollectionRefIdPath: joined };
    dispatch(editFields([path], ({ model }) => changeField(model, path, change)));
  };
