/*
 * Shows how applying a script to an instance went. The request brings a finished table together
 * with warnings and remarks, and the dialog only displays them: it runs nothing and has no state
 * of its own. Its only action besides closing is to export the table, which it leaves to the code
 * that applied the script.
 */
import { getText } from '../../config/texts/getText.ts';
import type { DialogProps } from '../frame/dialogs/dialogViews.tsx';
import { Modal } from '../frame/dialogs/Modal.tsx';
import { useWindowDispatch } from '../frame/hooks.tsx';
import { ProgressTable } from '../frame/longRun/LongRuns.tsx';
import { Icon } from '../look/Icon.tsx';
import { exportResult } from './applyFromPanel.ts';
import type { ApplyResultRequest } from './scriptLog.ts';
import './scripts.css';

/**
 * Closing gives no value, so cancelling and submitting both just call onAnswer. The table's own
 * title wins over the request's, also when the latter is set; an empty one falls back to it.
 */
export const ApplyResultDialog = ({
  request: { title, table, warnings, remarks },
  onAnswer,
}: DialogProps<ApplyResultRequest, void>) => {
  const dispatch = useWindowDispatch();

  // Warnings alone decide between success and partial failure: 0 warnings and 2 remarks still show
  // the success icon and text, with the remarks listed below. Both lists are siblings in one ul,
  // so the remarks have a prefix in their keys to keep them apart from the warnings' plain
  // indexes. The export button needs a file name in the table.
  return (
    <Modal
      title={table.title || title}
      width={640}
      onCancel={onAnswer}
      onSubmit={() => onAnswer()}
      footer={
        <>
          {table.exportFileName && (
            <button type="button" className="button" onClick={() => dispatch(exportResult(table))}>
              {getText('MODAL_WINDOW___EXPORT_TO_CSV')}
            </button>
          )}
          <button type="submit" className="button primary push" data-autofocus>
            {getText('MODAL_WINDOW___OK')}
          </button>
        </>
      }
    >
      <div className="modal-body script-log">
        <p className="script-result" role="status">
          {warnings.length === 0 && <Icon name="circleCheck" className="icon success" />}
          {getText(
            warnings.length > 0
              ? 'MODAL_WINDOW___APPLYING_SCRIPT_PARTIAL_FAILURE'
              : 'MODAL_WINDOW___APPLYING_SCRIPT_SUCCESS',
          )}
        </p>
        {warnings.length + remarks.length > 0 && (
          <ul className="script-warnings" tabIndex={0}>
            {warnings.map((warning, index) => (
              <li key={index} className="script-result">
                <Icon name="triangleAlert" className="icon warning" />
                {warning}
              </li>
            ))}
            {remarks.map((remark, index) => (
              <li key={`remark ${index}`} className="script-result">
                <Icon name="info" />
                {remark}
              </li>
            ))}
          </ul>
        )}
        <ProgressTable columns={table.columns} rows={table.rows} limit={5000} />
      </div>
    </Modal>
  );
};
