import { toPlainError } from '../../../common/messages/plainError.ts';
import { serializeTarget } from '../../../config/registry/serializeTarget.ts';
import type {} from '../../../formats/sql/views/channels.ts';
import { indexById } from '../../../model/indexById.ts';
import { changeById } from '../../../model/lists.ts';
import { omit, textOf } from '../../../model/objects.ts';
import type { SelectedItem } from '../../../model/selectedItem.ts';
import type { View } from '../../../model/view.ts';
import { isReference } from '../../../modelling/navigation.ts';
import { mergeViewFields } from '../../../modelling/views/mergeViewFields.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import { trackArrival } from '../../host/arrivals.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { editFields } from '../fields/editFields.ts';
import { changeItemProperty, type PropertyChange } from '../items/changeItemProperty.ts';

type StatementChange = PropertyChange & { readonly selected: SelectedItem };

const title = 'Parse select view statement';

/** A view's query and the fields that it gives are one step. A query that can't be read is kept all the same. */
export const changeViewStatement = (change: StatementChange): Thunk<Promise<void>> =>
  function changeViewStatementAction(dispatch) {
    const arrival = dispatch(readStatement(change));
    trackArrival(arrival);
    return arrival;
  };

const readStatement = (change: StatementChange): Thunk<Promise<void>> =>
  async function readStatementAction(dispatch, getState, { host }) {
    const { mainModel: model } = getState();
    const [viewId = ''] = change.selected.path;
    const statement = textOf(change.value) ?? '';
    if (!statement.trim() || isReference(indexById(model.views).get(viewId)))
      return dispatch(changeItemProperty(change));

    const target = serializeTarget(getTarget(getState()));
    const outcome = await host.main.request('ddl:parseViewStatement', { target, model, viewId, statement }).then(
      ({ view, syntaxError }) => ({ view, error: syntaxError === undefined ? undefined : { message: syntaxError } }),
      (error: unknown) => ({ view: undefined, error: toPlainError(error) }),
    );
    // The person may have removed the view meanwhile, or closed its model.
    const present = indexById(getState().mainModel.views).get(viewId);
    if (!present) return;
    const { view, error } = outcome;
    // A slip of the pen costs no column, nor what somebody has said about it. A new view has none to lose.
    const keepsFields = !view || (error && present.properties?.length);
    dispatch(keepsFields ? changeItemProperty(change) : rebuildView(change, view));
    if (!error) return;
    host.main.push('log:write', { kind: 'error', title, data: { ...error, statement } });
    void dispatch(showMessageBox({ type: 'warning', title, message: error.message }));
  };

const rebuildView = (change: StatementChange, { id, viewOn, properties = [] }: View): Thunk =>
  function parseViewStatementAction(dispatch) {
    dispatch(changeItemProperty(change));
    // Technical names that only repeat the names say nothing.
    const fields = properties.map(({ code, ...field }) => (code === field.name ? field : { ...field, code }));
    dispatch(
      editFields([[id]], ({ model }) => ({
        ...model,
        views: changeById(model.views ?? [], id, (view) => ({
          ...view,
          viewOn: viewOn || view.viewOn,
          properties: mergeViewFields(view.properties, fields).map((field) => omit(field, ['_fallbackType'])),
        })),
      })),
    );
  };
