/*
 * Reports that a script was written: a line with the result and a table of log rows, all taken
 * from the request. From here the user can open the log or the folder. The dialog keeps no state
 * and changes nothing itself.
 */
import { getText } from '../../config/texts/getText.ts';
import type { DialogProps } from '../frame/dialogs/dialogViews.tsx';
import { Modal } from '../frame/dialogs/Modal.tsx';
import { useWindowDispatch } from '../frame/hooks.tsx';
import { ProgressTable } from '../frame/longRun/LongRuns.tsx';
import { openPath } from '../frame/openPath.ts';
import { Icon } from '../look/Icon.tsx';
import { OpenLogButton } from './controls.tsx';
import { logColumns, type ScriptLogRequest } from './scriptLog.ts';
import './scripts.css';

/**
 * Cancelling and confirming mean the same, as the dialog answers with no value.
 */
export const LogDialog = ({ request: { result, rows, folder }, onAnswer }: DialogProps<ScriptLogRequest, void>) => {
  const dispatch = useWindowDispatch();
  // The success icon is fixed and does not depend on the rows. Opening the folder leaves the
  // dialog open, because that button is not a submit button and doesn't call onAnswer.
  return (
    <Modal
      title={getText('MAIN_MENU___FORWARD_ENGINEER')}
      width={640}
      onCancel={onAnswer}
      onSubmit={() => onAnswer()}
      footer={
        <>
          <OpenLogButton />
          <button type="button" className="button" onClick={() => void dispatch(openPath(folder))}>
            {getText('MODAL_WINDOW___OPEN_FOLDER')}
          </button>
          <button type="submit" className="button primary push" data-autofocus>
            {getText('MODAL_WINDOW___OK')}
          </button>
        </>
      }
    >
      <div className="modal-body script-log">
        <p className="script-result" role="status">
          <Icon name="circleCheck" className="icon success" />
          {result}
        </p>
        <ProgressTable columns={logColumns} rows={rows} />
      </div>
    </Modal>
  );
};
