/*
 * Lets a person pick one file, several files, a folder or a name to save under, depending on the
 * mode of the request. The state sits in useFileChoice, which hands it out in parts: place goes to
 * the places and the folder tools, line to the text input, and list to the entries below. The
 * input refers to the active row by its id. Submitting goes through the hook as well, and its
 * isReady decides whether the main button can be pressed.
 */
import { useRef } from 'react';
import { getTargetText, type TextKey } from '../../../../config/texts/getText.ts';
import { Icon } from '../../../look/Icon.tsx';
import { useWording } from '../../hooks.tsx';
import type { DialogProps } from '../dialogViews.tsx';
import { Modal } from '../Modal.tsx';
import { ModalButtons } from '../ModalButtons.tsx';
import type { FileDialogMode, FileDialogRequest } from './chooseFiles.ts';
import { FileList } from './FileList.tsx';
import type { Folder } from './folderRequests.ts';
import { FolderTools } from './FolderTools.tsx';
import { Places } from './Places.tsx';
import { ErrorLine } from '../../../look/ErrorLine.tsx';
import './files.css';
import { useFileChoice } from './useFileChoice.tsx';

/**
 * Used only when the request brings no title of its own. The Record type makes the compiler demand
 * a text for each mode, so a new mode can't be forgotten here.
 */
const titles: Readonly<Record<FileDialogMode, TextKey>> = {
  file: 'FILE_DIALOG___OPEN_FILE',
  files: 'FILE_DIALOG___OPEN_FILES',
  folder: 'FILE_DIALOG___CHOOSE_FOLDER',
  save: 'FILE_DIALOG___SAVE_FILE',
};

/**
 * Opening one file and opening several share a text. An action in the request takes precedence.
 */
const actions: Readonly<Record<FileDialogMode, TextKey>> = {
  file: 'MODAL_WINDOW___OPEN',
  files: 'MODAL_WINDOW___OPEN',
  folder: 'MODAL_WINDOW___CHOOSE',
  save: 'MODAL_WINDOW___SAVE',
};

/**
 * One line to type in, and the folder under it. When opening, the line finds files by name and takes whole paths;
 * when saving, it holds the file's name. Everything works from that line: arrows walk through the list, Enter goes on.
 */
export const FileDialog = ({ request, onAnswer }: DialogProps<FileDialogRequest, readonly string[]>) => {
  // Without filters, no list of file types is drawn. That list works by index: a filter that isn't
  // among them gives -1, the value of the entry for all files, and choosing that entry reads
  // filters[-1], so setFilter gets undefined. When saving, the entry is left out.
  const { mode, filters = [] } = request;
  const wording = useWording();
  // Brings the focus back to the line after a folder was added. Each focus selects the text up to
  // its last dot: the first 5 characters of "notes.txt", the first 11 of "archive.tar.gz", and all
  // of a name without a dot.
  const input = useRef<HTMLInputElement>(null);
  const { line, list, place, filter, setFilter, problem, isReady, submit } = useFileChoice({ request, onAnswer });

  return (
    <Modal
      title={request.title ?? getTargetText(wording, titles[mode])}
      width={820}
      onCancel={onAnswer}
      onSubmit={submit}
      footer={
        <ModalButtons
          action={request.action ?? getTargetText(wording, actions[mode])}
          isReady={isReady}
          onCancel={onAnswer}
        >
          {list.chosen.length > 1 && (
            <span className="secondary">
              {getTargetText(wording, 'FILE_DIALOG___FILES_CHOSEN', { count: list.chosen.length })}
            </span>
          )}
        </ModalButtons>
      }
    >
      <div className="modal-body file-dialog">
        <Places {...place} />
        <section className="modal-main">
          <FolderTools {...place} onAdded={() => input.current?.focus()} />
          <div className="modal-tools">
            <label className="input">
              <Icon name={mode === 'save' ? 'file' : 'search'} />
              <input
                ref={input}
                data-autofocus
                role="combobox"
                aria-expanded
                aria-controls="file-list"
                aria-activedescendant={line.activeId}
                aria-label={getTargetText(wording, mode === 'save' ? 'FILE_DIALOG___FILE_NAME' : 'FILE_DIALOG___FIND')}
                placeholder={getTargetText(wording, mode === 'save' ? 'FILE_DIALOG___FILE_NAME' : 'FILE_DIALOG___FIND')}
                value={line.text}
                onKeyDown={line.pressKey}
                onFocus={({ target }) => target.setSelectionRange(0, lengthWithoutExtension(target.value))}
                onChange={({ target }) => line.type(target)}
              />
            </label>
            {filters.length > 0 && (
              <select
                className="input file-filter"
                aria-label={getTargetText(wording, 'FILE_DIALOG___FILE_TYPE')}
                value={filters.indexOf(filter as (typeof filters)[0])}
                onChange={({ target }) => setFilter(filters[Number(target.value)])}
              >
                {filters.map(({ name }, index) => (
                  <option key={name} value={index}>
                    {name}
                  </option>
                ))}
                {mode !== 'save' && <option value={-1}>{getTargetText(wording, 'FILE_DIALOG___ALL_FILES')}</option>}
              </select>
            )}
          </div>
          {problem && <ErrorLine>{problem}</ErrorLine>}
          <FileList {...list} emptyText={getEmptyText(list.folder, mode, line.text)} />
        </section>
      </div>
    </Modal>
  );
};

/**
 * Picks the text for a list without rows. The order counts: a folder that holds nothing is called
 * empty in every mode, also when saving. While the folder is still undefined, the later cases
 * answer, but FileList draws no text then.
 */
const getEmptyText = (folder: Folder | undefined, mode: FileDialogMode, typed: string): TextKey => {
  if (folder?.entries.length === 0) return 'FILE_DIALOG___EMPTY_FOLDER';
  if (mode === 'save') return 'FILE_DIALOG___NOTHING_TO_REPLACE';
  // A known folder has entries at this point, though none of them is shown. When choosing a folder
  // with nothing typed, that means there are no folders; once "abc" is typed, it means that
  // nothing fits.
  return mode === 'folder' && typed === '' ? 'FILE_DIALOG___NO_FOLDERS' : 'FILE_DIALOG___NOTHING_FITS';
};

/** The length that is selected, so that typing replaces the name and leaves the extension. */
const lengthWithoutExtension = (name: string): number => (name.includes('.') ? name.lastIndexOf('.') : name.length);
