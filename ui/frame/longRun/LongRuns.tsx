import { useLayoutEffect, useRef } from 'react';
import { getTargetText } from '../../../config/texts/getText.ts';
import { Modal } from '../dialogs/Modal.tsx';
import { useWindowState, useWording } from '../hooks.tsx';
import type { RunningWork } from './longRun.ts';
import { getStyle } from './messageStyle.ts';
import './longRun.css';

/**
 * What the window waits for. The window is disabled at once, but the dialog is seen only after a moment: short work
 * doesn't flash.
 */
export const LongRuns = () =>
  useWindowState(({ longRuns }) => longRuns).map((run) => <ProgressDialog key={run.id} run={run} />);

const ProgressDialog = ({
  run: { title, message, fraction, columns, rows, cancel },
}: {
  readonly run: RunningWork;
}) => (
  <Modal
    title={title}
    width={columns ? 640 : 440}
    onCancel={cancel}
    footer={
      <button type="button" className="button push" onClick={cancel}>
        {getTargetText(useWording(), 'MODAL_WINDOW___CANCEL')}
      </button>
    }
  >
    {/* With the focus on a button, a key that was meant for the window would cancel work that nobody has seen yet. */}
    <div className="modal-body long-run" tabIndex={-1} data-autofocus>
      <p className="name" role="status" title={message}>
        {message}
      </p>
      <progress aria-label={title} value={fraction} />
      {columns && <ProgressTable columns={columns} rows={rows} />}
    </div>
  </Modal>
);

/** Nobody reads further back while a run goes on, and thousands of rows would slow it. */
const shownRows = 200;

interface ProgressTableProps extends Pick<RunningWork, 'columns' | 'rows'> {
  /** How many of the last rows are shown. */
  readonly limit?: number;
}

export const ProgressTable = ({ columns = {}, rows, limit = shownRows }: ProgressTableProps) => {
  const list = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => void list.current?.scrollTo({ top: list.current.scrollHeight }), [rows.length]);
  const first = Math.max(0, rows.length - limit);
  return (
    <div ref={list} className="long-run-rows" tabIndex={0}>
      <table>
        <thead>
          <tr>
            {Object.entries(columns).map(([key, title]) => (
              <th key={key}>{title}</th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.slice(first).map((row, index) => (
            <tr key={first + index}>
              {Object.keys(columns).map((key) => (
                <Cell key={key} message={row[key] ?? ''} />
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
};

const Cell = ({ message }: { readonly message: string }) => {
  const { text, styleObject } = getStyle(message);
  return (
    <td title={text} style={styleObject}>
      {text}
    </td>
  );
};
