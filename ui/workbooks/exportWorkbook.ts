/*
 * Turns the open model into rows and streams them to the main process, which holds the file. The
 * requests have a fixed order: create, any number of adds, finish, and close in every case. Rows
 * are made step by step by a generator here in the window, gathered into portions and sent one
 * request at a time, so that neither side has to hold the whole workbook in one message. A cancel
 * before finish leaves the old file in place and comes out as false, while a failure is thrown
 * with an explanation that names its cause.
 */
import { createBreather } from '../../common/breathe.ts';
import { createCancellation } from '../../common/cancellation.ts';
import { getText } from '../../config/texts/getText.ts';
import type { WorkbookPortion } from '../../formats/workbooks/channels.ts';
import { describeLongCells } from '../../formats/workbooks/describeLongCells.ts';
import type { CellRow } from '../../formats/workbooks/sheet.ts';
import { writeWorkbook, type LongCells, type WorkbookRequest } from '../../formats/workbooks/writeWorkbook.ts';
import { createLinkMover } from '../../modelling/external/moveLinks.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import { runLong, type LongRun } from '../frame/longRun/longRun.ts';
import { explainSavingFailure } from '../frame/dialogs/files/explainSavingFailure.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';

/**
 * The caller gives the path and the choices; what is left out here is taken from the store and the
 * host when the export runs.
 */
export interface WorkbookExport extends Omit<
  WorkbookRequest,
  'target' | 'model' | 'applicationVersion' | 'externalDefinitions'
> {
  readonly path: string;
}

/** Writes the open model as a workbook, for a dialog or a command. False after a cancel: the old file stays. */
export const exportWorkbook = ({ path, ...request }: WorkbookExport): Thunk<Promise<boolean>> =>
  async function exportWorkbookAction(dispatch, getState, { host: { main, start } }) {
    const { mainModel: model, layout, openFile } = getState();
    // Links to external definitions are rewritten from the model's folder to the workbook's. A
    // model without a path has no place to start from, so its external definitions aren't passed
    // on.
    const moveLinks = openFile.path === undefined ? undefined : createLinkMover({ from: openFile.path, to: path });
    const target = getTarget(getState());
    const write = async (run: LongRun): Promise<true> => {
      await main.request('workbooks:create', { path });
      const whole = {
        ...request,
        target,
        model,
        layout,
        applicationVersion: start.version,
        externalDefinitions: moveLinks?.(model).externalDefinitions,
      };
      const longCells = await dispatch(sendRows(whole, run));
      const warning = describeLongCells(target, longCells);
      // The long cells are known only after all rows are sent, so the question comes late. A
      // refusal is thrown as a cancellation, to end like a cancel of the long run.
      if (warning && !(await dispatch(askWhetherToProceed(warning)))) throw createCancellation();

      // The last chance to cancel: the person may have done so while the question was open, and
      // finish must not follow then.
      run.signal.throwIfAborted();
      await main.request('workbooks:finish');
      return true;
    };
    try {
      return (await dispatch(runLong({ title: getText('MODAL_WINDOW___EXCEL_EXPORT') }, write))) ?? false;
    } catch (error) {
      throw new Error(explainSavingFailure(error, path), { cause: error });
    } finally {
      await main.request('workbooks:close');
    }
  };

/** How many rows are sent at once: few enough that the window doesn't halt for them. */
const portionSize = 500;

const sendRows = (request: WorkbookRequest, { signal, report }: LongRun): Thunk<Promise<LongCells>> =>
  async function sendRowsAction(_dispatch, _getState, { host: { main } }) {
    const breathe = createBreather(signal);
    const portions: WorkbookPortion[] = [];
    let rows: CellRow[] = [];
    let count = 0;
    // Closes the rows gathered so far. It has to run before a new head is pushed, or rows of the
    // old sheet would land under the new one.
    const endPortion = (): void => {
      if (rows.length > 0) portions.push({ rows });
      rows = [];
    };
    const work = writeWorkbook(request, {
      startSheet: (head) => {
        endPortion();
        portions.push({ head });
        report({ message: getText('WORKBOOKS___WRITING', { name: head.name }) });
      },
      addRow: (row) => {
        rows.push(row);
        count += 1;
      },
    });

    // While one portion is written into the file, the next is made.
    let sent: Promise<void> | undefined;
    // Waits for the previous request before the next one starts, so at most one is on its way.
    // Splicing empties the list in the same step, which keeps a portion from being sent twice.
    const send = async (): Promise<void> => {
      endPortion();
      count = 0;
      await sent;
      sent = main.request('workbooks:add', { portions: portions.splice(0) });
      // A failure is thrown when the next portion is sent.
      sent.catch(() => {});
    };
    // Steps that add one row each would send 1,200 rows as 500, 500 and 200. The count runs on
    // across sheets, so a request can hold the end of one sheet and the start of another.
    for (let step = work.next(); ; step = work.next()) {
      if (count >= portionSize || step.done) await send();
      if (step.done) {
        // Waits for the last request too, as its failure has no later send to be thrown by.
        await sent;
        return step.value;
      }
      await breathe();
    }
  };

const askWhetherToProceed = (message: string): Thunk<Promise<boolean>> =>
  async function askWhetherToProceedAction(dispatch) {
    const answer = await dispatch(
      showMessageBox({
        type: 'warning',
        title: getText('MODAL_WINDOW__TITLE_EXCEL_EXPORT_WARNING'),
        message,
        buttons: {
          proceed: getText('MODAL_WINDOW___PROCEED'),
          cancel: getText('MODAL_WINDOW___CANCEL'),
        },
        unattendedAnswer: 'proceed',
      }),
    );
    // Any other answer than "proceed" counts as a refusal.
    return answer === 'proceed';
  };
