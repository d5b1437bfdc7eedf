import { checkFeature } from '../../../config/features/features.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import { getText } from '../../../config/texts/getText.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { openDialog } from '../../frame/dialogs/dialogs.ts';
import { addField, appendField, insertField } from '../../editing/fields/addFields.ts';
import { addReferencedFieldsToView, isInView } from '../../editing/fields/addFieldsToView.ts';
import type { Placing } from '../../../modelling/edits/fieldTree.ts';
import { fieldPicker } from '../../frame/fieldPicker/fieldPicker.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';

interface FieldRequest {
  readonly path: IdPath;
  readonly placing: Placing;
}

const addAt = { add: addField, insert: insertField, append: appendField } as const;

/** A field of the usual type. A view has no fields of its own: for that one, it asks which fields it is to show. */
export const addFieldOrImport = ({ path, placing }: FieldRequest): Thunk =>
  function newFieldAction(dispatch, getState) {
    if (isInView(getState().mainModel, path)) void dispatch(importFieldsIntoView({ path, placing }));
    else dispatch(addAt[placing]({ path }));
  };

const importFieldsIntoView = ({ path, placing }: FieldRequest): Thunk<Promise<void>> =>
  async function importFieldsIntoViewAction(dispatch, getState) {
    const { mainModel: model } = getState();
    const target = getTarget(getState());
    const [viewId = ''] = path;
    const picked = await dispatch(
      openDialog(fieldPicker, {
        title: getText(target, 'MODAL_WINDOW___IMPORT_FIELD_INTO_COLLECTION', {
          field: getText(target, 'ENTITY___FIELD'),
          collection: getText(target, 'ENTITY___VIEW'),
        }),
        entityIds: getSources(target, model, viewId),
        chosenIds: [],
        isMultiple: true,
      }),
    );
    if (picked && isInView(getState().mainModel, path)) {
      dispatch(addReferencedFieldsToView({ path, placing, fields: picked }));
    }
  };

/** The entity that the view is on comes first: nearly all of its fields come from there. */
const getSources = (target: TargetConfigs, model: Model, viewId: Id): readonly Id[] => {
  const { collections = [], views = [], graphConnections = [] } = model;
  const viewOn = indexById(views).get(viewId)?.viewOn;
  const others = [
    ...collections,
    ...(checkFeature(target, 'views.includeViews') ? views : []),
    ...(checkFeature(target, 'views.includeGraphConnections') ? graphConnections : []),
  ].map(({ id }) => id);
  return [...(viewOn ? [viewOn] : []), ...others.filter((id) => id !== viewOn && id !== viewId)];
};
