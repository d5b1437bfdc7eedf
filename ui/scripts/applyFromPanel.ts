/*
 * Takes a panel's script to a server, from the choice of a connection to the dialog with the
 * result, and can also save a result table as CSV. `applyFromPanel` hands each chosen connection
 * to `applyWithConsent`, which runs `applyScript` and, if that stops because indexes would be
 * dropped, asks the person and runs it again. An undefined outcome means a cancel and ends the
 * loop quietly, whereas an error is shown and leads back to the choice of a connection.
 */
import { orCancel } from '../../common/cancellation.ts';
import { writeCsv } from '../../common/csv.ts';
import { cleanFileName } from '../../common/fileName.ts';
import { toPlainError } from '../../common/messages/plainError.ts';
import type { ConnectionInfo } from '../../config/connections/connection.ts';
import { getText } from '../../config/texts/getText.ts';
import type { ResultTable } from '../../formats/databases/service.ts';
import { findRegistryOfScript } from '../../formats/scripts/kinds.ts';
import { chooseConnection, getCloudRole } from '../connections/chooseConnection.ts';
import { showSessionFailure } from '../connections/describeFailure.ts';
import { withSession } from '../connections/session.ts';
import { openDialog } from '../frame/dialogs/dialogs.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import { chooseFileToSave } from '../frame/dialogs/files/chooseFiles.ts';
import type { LongRun } from '../frame/longRun/longRun.ts';
import { databaseDialog } from '../instances/questions.ts';
import { writeChosenFile } from '../frame/dialogs/files/writeChosenFile.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { applyScript, type Applying, type ApplyOutcome, getApplySession, getApplyTitle } from './applyScript.ts';
import { getPanelChoice, getPanelSubject } from './panelScript.ts';
import type { Panel } from './panels.ts';
import { applyResultDialog } from './scriptLog.ts';

/**
 * Asks for a connection, applies what the panel shows, and says how it went. After a failure the person can choose
 * another connection.
 */
export const applyFromPanel = (panel: Panel, numberOfDocuments: number): Thunk<Promise<void>> =>
  async function applyFromPanelAction(dispatch, getState) {
    const shown = getPanelChoice(panel);
    const choice = { ...shown, options: { ...shown.options, numberOfDocuments } };
    const target = getTarget(getState());
    const registry = findRegistryOfScript({ ...choice, target });
    const role = {
      ...(registry && getCloudRole(target, registry)),
      title: getText('MODAL_WINDOW___APPLY_TO_INSTANCE'),
      action: getText('CENTRAL_PANE___APPLY_SCRIPT_TO_INSTANCE'),
      // Uses the same session settings as the apply itself, so a plugin's connection is tested
      // with the service that will carry out the script.
      test: (connection: ConnectionInfo, run: LongRun) =>
        withSession(getApplySession(getState(), connection), run, (main) => main.request('databases:test')),
    };

    // `Applying` wants a string back, so a dialog left without an answer must not come through as
    // undefined.
    const chooseDatabase = async (databases: readonly string[]) =>
      orCancel(await dispatch(openDialog(databaseDialog, { databases })));

    let connection: ConnectionInfo | undefined;
    // The id is read before the assignment, so it is that of the last connection tried, and
    // undefined in the first round. The loop ends when no connection is chosen.
    while ((connection = await dispatch(chooseConnection({ ...role, selectedId: connection?.id })))) {
      try {
        const outcome = await dispatch(
          applyWithConsent({ choice, applied: getPanelSubject(panel), connection, chooseDatabase }),
        );
        if (!outcome) return;
        // Without `await`, a rejection would leave the function without passing through the
        // `catch` below.
        return await dispatch(openDialog(applyResultDialog, { ...outcome, title: getApplyTitle(getState()) }));
      } catch (error) {
        await dispatch(showSessionFailure(error, connection, { log: 'forwardEngineering' }));
      }
    }
  };

/** Deletes indexes on the server only after the person has read which. */
const applyWithConsent = (applying: Applying): Thunk<Promise<ApplyOutcome | undefined>> =>
  async function applyWithConsentAction(dispatch, getState) {
    try {
      // Awaited for the `catch` below, which would otherwise never see that the script drops
      // indexes.
      return await dispatch(applyScript(applying));
    } catch (error) {
      // With the code `dropsIndexes`, the message holds the names of the indexes and goes into the
      // question as it is.
      const { code, message: names } = toPlainError(error);
      if (code !== 'dropsIndexes') throw error;

      const answer = await dispatch(
        showMessageBox({
          type: 'warning',
          title: getApplyTitle(getState()),
          message: getText('APPLYING___DELETE_INDEXES_QUESTION', { names }),
          isDestructive: true,
          buttons: {
            delete: getText('APPLYING___DELETE_INDEXES'),
            keep: getText('APPLYING___KEEP_INDEXES'),
            cancel: getText('MODAL_WINDOW___CANCEL'),
          },
        }),
      );
      // Whatever is not one of the two clear answers, `cancel` included, ends the apply with
      // nothing.
      if (answer !== 'delete' && answer !== 'keep') return undefined;

      const { choice } = applying;
      // `keep` sets the option to false instead of leaving it out, so the second run carries an
      // explicit answer either way.
      const additionalOptions = { ...choice.options?.additionalOptions, applyDropStatements: answer === 'delete' };
      // An error of this second run goes to the caller, not back into this `catch`, so the
      // question comes at most once for each connection tried.
      return dispatch(
        applyScript({ ...applying, choice: { ...choice, options: { ...choice.options, additionalOptions } } }),
      );
    }
  };

export const exportResult = ({ columns, rows, exportFileName }: ResultTable): Thunk<Promise<void>> =>
  async function exportResultAction(dispatch, getState) {
    // Drops an ending such as `.CSV`, since `.csv` is added below: `shop` and `result.CSV` give
    // `shop result`, not `shop result.CSV.csv`.
    const name = cleanFileName(`${getState().mainModel.modelName} ${exportFileName}`.replace(/\.csv$/i, ''));
    const title = getText('MODAL_WINDOW___EXPORT_TO_CSV');
    const path = await dispatch(
      chooseFileToSave({
        category: 'forwardEngineering',
        title,
        fileName: `${name}.csv`,
        filters: [{ name: 'CSV', extensions: ['csv'] }],
      }),
    );
    // `columns` maps keys to titles and so serves as the header row too. Its keys set the order of
    // the cells: with `{ a: 'A', b: 'B' }`, the row `{ b: '1', c: '2' }` gives an empty cell and
    // `1`, and `c` is left out.
    const text = writeCsv([columns, ...rows].map((row) => Object.keys(columns).map((key) => row[key] ?? '')));
    if (path) await dispatch(writeChosenFile({ title, path, text }));
  };
