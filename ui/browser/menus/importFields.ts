/*
 * Adds fields to a view by letting one pick them from entities, and passes requests outside of
 * views on to the ordinary field operations. The menu for views and the direct command both end in
 * the same import, which opens the field picker and then adds what was picked. The place of the
 * new field decides which entities the picker lists: those of the join around it, or else those
 * that the view can show. Dialogs are awaited, so the model may have changed by the time an answer
 * arrives.
 */
import { checkFeature } from '../../../config/features/features.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import { getTargetText } from '../../../config/texts/getText.ts';
import { createJoinTest } from '../../../formats/mongoDb/pipeline/lookups.ts';
import { hasPipelines } from '../../../formats/mongoDb/pipeline/updateView.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { findJoin, getRelatedTables, isDualityView, isJoinSubquery } from '../../../modelling/views/joins.ts';
import { addJoinSubqueryToView, addLookupToView, lookupForm } from '../../editing/fields/addJoins.ts';
import type { ShownItem, ShownMenu } from '../../frame/commands/commands.ts';
import { openDialog } from '../../frame/dialogs/dialogs.ts';
import { addField, appendField, insertField } from '../../editing/fields/addFields.ts';
import { addReferencedFieldsToView, findPlaceInView, isInView } from '../../editing/fields/addFieldsToView.ts';
import type { Placing } from '../../../modelling/edits/fieldTree.ts';
import { fieldPicker } from '../../frame/fieldPicker/fieldPicker.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';

interface FieldRequest {
  readonly path: IdPath;
  readonly placing: Placing;
}

/**
 * Keyed by placing, so a new placing needs an entry here as well.
 */
const addAt = { add: addField, insert: insertField, append: appendField } as const;

/** A field of the usual type. A view has no fields of its own: for that one, it asks which fields it is to show. */
export const addFieldOrImport = ({ path, placing }: FieldRequest): Thunk =>
  function newFieldAction(dispatch, getState) {
    // `void` marks that the promise is left alone on purpose: the action returns while the picker
    // is still open.
    if (isInView(getState().mainModel, path)) void dispatch(importFieldsIntoView({ path, placing }));
    else dispatch(addAt[placing]({ path }));
  };

/** Nothing where fields are all that a view can get. */
export const getViewFieldMenu = (state: WindowState, placing: Placing): ShownMenu | undefined => {
  const { mainModel: model, selection } = state;
  const { path } = selection.selectedObject;
  const target = getTarget(state);
  // The first id of a path is that of the view, however deep the selected field lies. For other
  // objects nothing is found.
  const view = indexById(model.views).get(path[0] ?? '');
  // The target's name for the lookup dialog also works as a switch: without it, no lookup is
  // offered.
  const lookupText = target.modalConfigJSON?.['lookup']?.modalName;
  const offer = (id: string, text: string, run: Thunk<unknown>): ShownItem => ({ id, text, isEnabled: true, run });
  const field = offer(
    'addFieldToView',
    `${getTargetText(target, 'CONTEXT_MENU___FIELD')}...`,
    addFieldOrImport({ path, placing }),
  );

  // The lookup is given just the view's id, so it goes to the view as a whole and not to the
  // selected field. While the view isn't on an entity, the entry is shown but can't be run.
  if (view && lookupText) {
    return [
      [
        field,
        { ...offer('addLookupToView', `${lookupText}...`, askForLookup(view.id)), isEnabled: Boolean(view.viewOn) },
      ],
    ];
  }
  if (!isDualityView(view)) return undefined;

  // The tables depend on the parent that the placing leads to, so a subquery inside another join
  // gets the tables related to that join's place.
  const tables = getRelatedTables(model, findPlaceInView(model, path, placing).parentPath).map(
    ({ id, collectionName }) => offer(id, collectionName, addJoinSubqueryToView({ path, placing, entityId: id })),
  );
  // Where no table is related, the entry stays visible but disabled.
  const text = getTargetText(target, 'CONTEXT_MENU___SUBQUERY');
  return [[field, { id: 'addJoinSubqueryToView', text, isEnabled: tables.length > 0, groups: [tables] }]];
};

const askForLookup = (viewId: Id): Thunk<Promise<void>> =>
  async function askForLookupAction(dispatch) {
    const lookup = await dispatch(openDialog(lookupForm, { viewId }));
    // Without an answer from the dialog the model stays as it is.
    if (lookup) dispatch(addLookupToView({ viewId, ...lookup }));
  };

const importFieldsIntoView = ({ path, placing }: FieldRequest): Thunk<Promise<void>> =>
  async function importFieldsIntoViewAction(dispatch, getState) {
    // This model serves to set up the dialog. After the wait it may be outdated.
    const { mainModel: model } = getState();
    const target = getTarget(getState());
    const [viewId = ''] = path;
    // Both the title and the list of entities follow from the join. Outside of one, the title
    // speaks of the view and the sources are those of the whole view.
    const join = findJoin(model, findPlaceInView(model, path, placing).parentPath);
    const picked = await dispatch(
      openDialog(fieldPicker, {
        title: getTargetText(target, 'MODAL_WINDOW___IMPORT_FIELD_INTO_COLLECTION', {
          field: getTargetText(target, 'ENTITY___FIELD'),
          collection: getTargetText(target, isJoinSubquery(join?.item) ? 'ENTITY___JOIN_SUBQUERY' : 'ENTITY___VIEW'),
        }),
        entityIds: join ? [join.entity?.id ?? []].flat() : getSources(target, model, viewId),
        chosenIds: [],
        isMultiple: true,
      }),
    );
    // The view may have gone while the dialog was open, so the path is tested against the current
    // model and not the one read above.
    if (picked && isInView(getState().mainModel, path)) {
      dispatch(addReferencedFieldsToView({ path, placing, fields: picked }));
    }
  };

/**
 * The entity that the view is on comes first: nearly all of its fields come from there. A pipeline can only show others
 * if it looks them up.
 */
const getSources = (target: TargetConfigs, model: Model, viewId: Id): readonly Id[] => {
  const { collections = [], views = [], graphConnections = [] } = model;
  const view = indexById(views).get(viewId);
  const viewOn = view?.viewOn;
  // The join test applies only if the target has pipelines and the view is on an entity. Otherwise
  // there is nothing to join from, and the other entities pass.
  const isShowable = view && viewOn && hasPipelines(target) ? createJoinTest({ model, view }) : () => true;
  const others = [
    ...collections,
    ...(checkFeature(target, 'views.includeViews') ? views : []),
    ...(checkFeature(target, 'views.includeGraphConnections') ? graphConnections : []),
  ].map(({ id }) => id);
  // The view's own entity is put first without the join test, then left out of the rest so that it
  // isn't listed twice. With `viewOn` 'b' and the collections a, b, c, where all can be shown, the
  // result is b, a, c. The view itself is left out, as it can't be its own source.
  return [...(viewOn ? [viewOn] : []), ...others.filter((id) => id !== viewOn && id !== viewId && isShowable(id))];
};
