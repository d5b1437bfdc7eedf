/*
 * Shows the outcome of an import in a modal, as a status text above a table of warnings. The
 * imported text and the warnings come in with the request; the warnings are turned into notes for
 * the table, and those that name a feature also change the title and add a paragraph and a button
 * that starts a letter. Closing and submitting give the same empty answer, so whoever opened the
 * dialog learns nothing but that it is gone. Opening the log or the letter leaves it open.
 */
import { getFileName } from '../../common/fileName.ts';
import { getTargetText, getText } from '../../config/texts/getText.ts';
import { listNotes, shortenWarning, type ImportWarning } from '../../formats/importing/describeImport.ts';
import { describeLosses } from '../../formats/reading/describeLosses.ts';
import type { DialogProps } from '../frame/dialogs/dialogViews.tsx';
import { Modal } from '../frame/dialogs/Modal.tsx';
import { useWindowDispatch, useWording } from '../frame/hooks.tsx';
import { openLog } from '../frame/errors/logFile.ts';
import { toMailAddress } from '../frame/errors/supportLetter.ts';
import type { Thunk } from '../store/store.ts';
import type { ImportResult } from './importFromMenu.ts';

/** The log has them all. */
const shownWarnings = 500;

/** What an import brought, and what it didn't. */
export const ResultDialog = ({ request: { imported, warnings }, onAnswer }: DialogProps<ImportResult, void>) => {
  const wording = useWording();
  const dispatch = useWindowDispatch();
  const notes = listNotes(warnings);
  // Zero or negative while all notes fit, so the footer tests for more than zero: 620 notes give
  // 120, and 500 give 0 and no hint.
  const more = notes.length - shownWarnings;
  // A warning without a feature adds nothing, as flatMap drops the empty array. One that has a
  // feature is enough for the other title, the paragraph and the contact button.
  const features = warnings.flatMap(({ feature }) => feature ?? []);
  const hasFeatures = features.length > 0;
  return (
    <Modal
      title={getTargetText(wording, hasFeatures ? unsupported.title : 'MODAL_WINDOW___REVERSE_ENGINEER')}
      width={760}
      onCancel={onAnswer}
      onSubmit={onAnswer}
      footer={
        <>
          <button type="button" className="button" onClick={() => void dispatch(openLog('reverseEngineering'))}>
            {getTargetText(wording, 'MODAL_WINDOW___OPEN_LOG_FILE')}
          </button>
          {hasFeatures && (
            <button type="button" className="button" onClick={() => void dispatch(askForFeatures)}>
              {getTargetText(wording, unsupported.contact)}
            </button>
          )}
          {more > 0 && (
            <span className="secondary">{getTargetText(wording, 'IMPORT___MORE_WARNINGS', { count: more })}</span>
          )}
          <button type="submit" className="button primary push" data-autofocus>
            {getTargetText(wording, 'MODAL_WINDOW___OK')}
          </button>
        </>
      }
    >
      <div className="modal-body importing">
        <p role="status">{[imported, ...describeLosses(warnings)].join('\n')}</p>
        {hasFeatures && (
          <p>{getTargetText(wording, unsupported.content, { unsupportedFeaturesNames: `${features.join(', ')}. ` })}</p>
        )}
        {notes.length > 0 && <Notes notes={notes.slice(0, shownWarnings).map(shortenWarning)} />}
      </div>
    </Modal>
  );
};

/** Files and lines have columns only where they tell something. */
const Notes = ({ notes }: { readonly notes: readonly ImportWarning[] }) => {
  const wording = useWording();
  // Judged by the notes that are passed in, which are already cut to the shown ones. Ten notes
  // about one file make a set of one and no column; a second file among them brings the column for
  // all rows.
  const hasFiles = new Set(notes.map(({ place }) => place.file)).size > 1;
  // One note with a line is enough for the column, and rows without a line have an empty cell in
  // it. With neither column the table needs no head, since just messages are left.
  const hasLines = notes.some(({ place }) => place.line);
  return (
    <div className="import-warnings" tabIndex={0}>
      <table>
        {(hasFiles || hasLines) && (
          <thead>
            <tr>
              {hasFiles && <th className="file">{getTargetText(wording, 'IMPORT___FILE_COLUMN')}</th>}
              {hasLines && <th className="line">{getTargetText(wording, 'IMPORT___LINE_COLUMN')}</th>}
              <th>{getTargetText(wording, 'IMPORT___MESSAGE_COLUMN')}</th>
            </tr>
          </thead>
        )}
        <tbody>
          {notes.map(({ place, message }, index) => (
            <tr key={index}>
              {hasFiles && (
                <td className="file" title={place.file}>
                  {getFileName(place.file)}
                </td>
              )}
              {hasLines && <td className="line">{place.line}</td>}
              <td>{message}</td>
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
};

/** Only diagrams of one tool have any so far. */
const unsupported = {
  title: 'MODAL_WINDOW___UNSUPPORTED_MODELING_INFORMATION_WARNING_MODAL_TITLE',
  content: 'MODAL_WINDOW___UNSUPPORTED_MODELING_INFORMATION_WARNING_MODAL_CONTENT',
  contact: 'MODAL_WINDOW___UNSUPPORTED_MODELING_INFORMATION_WARNING_MODAL_CONTACT_SUPPORT_BUTTON',
} as const;

/** The letter asks for the file, which the person adds if they want. */
const askForFeatures: Thunk<Promise<void>> = async function askForFeaturesAction(_dispatch, _getState, { host }) {
  // Both texts are fixed: neither the names of the features nor the path of the file is filled in
  // here.
  const subject = getText('MODAL_WINDOW___UNSUPPORTED_MODELING_INFORMATION_WARNING_EMAIL_SUBJECT');
  const body = getText('MODAL_WINDOW___UNSUPPORTED_MODELING_INFORMATION_WARNING_EMAIL_BODY');
  // Subject and body travel inside the address, so the host gets a single link to open.
  await host.main.request('links:open', { address: toMailAddress({ subject, body }) });
};
