import { toPlainError } from '../../../common/messages/plainError.ts';
import { serializeTarget } from '../../../config/registry/serializeTarget.ts';
import type { ParsedStatement } from '../../../formats/sql/views/channels.ts';
import type { Id } from '../../../model/ids.ts';
import { keepFieldsOfQuery } from '../../../formats/sql/views/keepFields.ts';
import { indexById } from '../../../model/indexById.ts';
import { changeById } from '../../../model/lists.ts';
import { omit, textOf } from '../../../model/objects.ts';
import type { SelectedItem } from '../../../model/selectedItem.ts';
import type { View } from '../../../model/view.ts';
import { getNameById } from '../../../modelling/names/getNameById.ts';
import { isReference } from '../../../modelling/navigation.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import { trackArrival } from '../../host/arrivals.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { editFields } from '../fields/editFields.ts';
import { changeItemProperty, type PropertyChange } from '../items/changeItemProperty.ts';

type StatementChange = PropertyChange & { readonly selected: SelectedItem };

const title = 'Parse select view statement';

/** A view's query and the fields that it gives are one step. A query that can't be read is kept all the same. */
export const changeViewStatement = (change: StatementChange): Thunk<Promise<void>> => changeViewStatements([change]);

/**
 * Queries take a while to be read, so that comes first: then all of them change in one step.
 *
 * @param change is that step. It may leave some of the queries as they are, and change other things
 */
export const changeViewStatements = <Change extends StatementChange>(
  changes: readonly Change[],
  change: (changeQueries: (wanted: readonly Change[]) => Thunk) => Thunk = (changeQueries) => changeQueries(changes),
): Thunk<Promise<void>> =>
  function changeViewStatementsAction(dispatch) {
    const arrival = dispatch(readStatements({ changes, change, earlier: lastArrival }));
    lastArrival = arrival.catch(() => {});
    trackArrival(arrival);
    return arrival;
  };

/** Queries arrive in the order in which they were typed: a long one takes longer to be read than what replaces it. */
let lastArrival: Promise<void> = Promise.resolve();

interface Reading<Change> {
  readonly changes: readonly Change[];
  readonly change: (changeQueries: (wanted: readonly Change[]) => Thunk) => Thunk;
  readonly earlier: Promise<void>;
}

const readStatements = <Change extends StatementChange>({
  changes,
  change,
  earlier,
}: Reading<Change>): Thunk<Promise<void>> =>
  async function readStatementsAction(dispatch, getState, { host }) {
    const { mainModel: model } = getState();
    const read = changes.filter(
      (each) => getStatement(each).trim() && !isReference(indexById(model.views).get(getViewId(each))),
    );
    const statements = read.map((each) => ({ viewId: getViewId(each), statement: getStatement(each) }));
    const target = serializeTarget(getTarget(getState()));
    const parsed =
      read.length > 0
        ? await host.main.request('ddl:parseViewStatements', { target, model, statements }).catch((error: unknown) => {
            const failed: ParsedStatement = { error: toPlainError(error) };
            return read.map(() => failed);
          })
        : [];
    await earlier;

    const answers = new Map(read.map((each, place) => [each, parsed[place]]));
    const changeQueries = (wanted: readonly Change[]): Thunk =>
      function parseViewStatementAction() {
        for (const each of wanted)
          dispatch(answers.has(each) ? changeQuery(each, answers.get(each)) : changeItemProperty(each));
      };
    dispatch(change(changeQueries));
    const errors = parsed.flatMap(({ error }, place) => (error ? { ...error, ...statements[place] } : []));
    if (errors.length === 0) return;
    for (const data of errors) host.main.push('log:write', { kind: 'error', title, data });
    const nameView = (id: Id): string => (errors.length > 1 ? `${getNameById(getState().mainModel, id)}: ` : '');
    const message = errors.map((error) => nameView(error.viewId ?? '') + error.message).join('\n');
    void dispatch(showMessageBox({ type: 'warning', title, message }));
  };

const getViewId = ({ selected: { path } }: StatementChange): Id => path[0] ?? '';
const getStatement = ({ value }: StatementChange): string => textOf(value) ?? '';

const changeQuery = (change: StatementChange, { view, error }: ParsedStatement = {}): Thunk =>
  function changeQueryAction(dispatch, getState) {
    // The person may have removed the view meanwhile, or closed its model.
    const present = indexById(getState().mainModel.views).get(getViewId(change));
    if (!present) return;
    // A slip of the pen costs no column, nor what somebody has said about it. A new view has none to lose.
    const keepsFields = !view || (error && present.properties?.length);
    dispatch(keepsFields ? changeItemProperty(change) : rebuildView(change, { old: present, view }));
  };

const rebuildView = (
  change: StatementChange,
  { old, view: { id, viewOn, properties = [] } }: { readonly old: View; readonly view: View },
): Thunk =>
  function rebuildViewAction(dispatch) {
    dispatch(changeItemProperty(change));
    // Technical names that only repeat the names say nothing.
    const fields = properties.map(({ code, ...field }) => (code === field.name ? field : { ...field, code }));
    dispatch(
      editFields(
        [[id]],
        ({ model }) => ({
          ...model,
          views: changeById(model.views ?? [], id, (view) => ({
            ...view,
            viewOn: viewOn || view.viewOn,
            properties: keepFieldsOfQuery(model, old, { ...view, properties: fields }).map((field) =>
              omit(field, ['_fallbackType']),
            ),
          })),
        }),
        { isOfQuery: true },
      ),
    );
  };
