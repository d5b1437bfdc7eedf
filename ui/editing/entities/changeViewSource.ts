/*
 * Changes what a view is built on, either its pipeline or its entity, and brings its fields in
 * line. Each thunk first stores the new value and then edits the view, so the second step sees a
 * model that already holds that value. Where the target has pipelines, the fields are read from
 * one; elsewhere references are moved to fields of the same name. A change of entity may also move
 * the view to another container.
 */
import { generateViewFromPipeline, hasPipelines, updateView } from '../../../formats/mongoDb/pipeline/updateView.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { changeById } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { textOf } from '../../../model/objects.ts';
import type { SelectedItem } from '../../../model/selectedItem.ts';
import type { View } from '../../../model/view.ts';
import { getDocumentPath } from '../../../modelling/keys/documentPaths.ts';
import { isReference } from '../../../modelling/navigation.ts';
import { mergeViewFields } from '../../../modelling/views/mergeViewFields.ts';
import { showField } from '../../../modelling/views/shownFields.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { changeContainer } from '../containers/changeContainer.ts';
import { editFields, type FieldEditing } from '../fields/editFields.ts';
import { changeItemProperty, type PropertyChange } from '../items/changeItemProperty.ts';

type SourceChange = PropertyChange & { readonly selected: SelectedItem };

/** A view's pipeline and the fields that it gives are one step. */
export const changePipeline = (change: SourceChange): Thunk =>
  function changePipelineAction(dispatch) {
    dispatch(changeItemProperty(change));
    // Has to come second, since the fields are generated from the pipeline that was just stored.
    dispatch(editView(change.selected.path[0] ?? '', generateViewFromPipeline));
  };

/** The view shows of the other entity what it showed of the first, by the names, and goes to where that one lies. */
export const changeViewEntity = (change: SourceChange): Thunk =>
  function changeViewEntityAction(dispatch, getState) {
    // Taken before the first dispatch: the old view and its old entity are needed later to tell
    // what was shown.
    const { mainModel: before } = getState();
    const [id = ''] = change.selected.path;
    const old = indexById(before.views).get(id);
    // A view that had no entity leaves "from" undefined. Both are looked up in the same
    // collections, so they can be compared as objects.
    const [from, to] = [old?.viewOn, textOf(change.value)].map((each = '') => indexById(before.collections).get(each));
    dispatch(changeItemProperty(change));
    // The property is changed by now in any case; only the fields and the container stay as they
    // are.
    if (!old || !to || from === to) return;

    dispatch(
      editView(id, ({ target, model, view }) => {
        // Without pipelines, a view with a query of its own keeps its fields, and so does one that
        // had no entity before.
        if (!hasPipelines(target)) return from && !view.selectStatement ? showInstead(model, view, { from, to }) : view;

        // Derived from the old view, so the references still resolve to names in the old entity.
        // Those names are then read against the new one: "$buyer" from orders finds the field
        // named "buyer" there, whatever its id.
        const { pipeline } = updateView({ target, model, view: from ? old : view });
        return generateViewFromPipeline({ target, model, view: { ...view, pipeline } });
      }),
    );
    // A query may read a table of another schema. The other databases keep a view with what it shows.
    const { plugin } = getTarget(getState());
    if (old.bucketId !== to.bucketId && (!plugin || !old.bucketId))
      dispatch(changeContainer({ ids: [id], bucketId: to.bucketId }));
  };

const showInstead = (model: Model, view: View, { from, to }: { readonly from: Entity; readonly to: Entity }): View => {
  // Technical names come before names as keys. If two fields share a key, the later one wins.
  const namesakes = new Map(to.properties?.map((field) => [field.code || field.name, field]));
  const fields = (view.properties ?? []).flatMap((field) => {
    // Fields of joined entities and fields without a reference aren't affected by the change.
    if (field.refIdPath?.[0] !== from.id) return field;
    const namesake = namesakes.get(getDocumentPath(model, field.refIdPath)?.names.join('.'));
    // The field keeps the name that it has in the view and gets the new reference. Without a
    // namesake it is dropped.
    return namesake ? showField(model, field, { refIdPath: [to.id, namesake.id], name: field.name ?? '' }) : [];
  });

  return { ...view, properties: mergeViewFields(view.properties, fields) };
};

/** A view that comes from a polyglot model has its fields from there. */
const editView = (id: Id, change: (request: FieldEditing & { readonly view: View }) => View): Thunk =>
  editFields([[id]], (editing) => {
    const { views = [] } = editing.model;
    const changed = changeById(views, id, (view) => (isReference(view) ? view : change({ ...editing, view })));
    // Handing back the very same model when the list is unchanged avoids a new object for an edit
    // that did nothing.
    return changed === views ? editing.model : { ...editing.model, views: changed };
  });
