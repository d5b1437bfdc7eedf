import { useEffect, useEffectEvent, useRef, useState, type KeyboardEvent } from 'react';
import type { FileDescription } from '../../../../common/channels/files.ts';
import { getText, type TextKey } from '../../../../config/texts/getText.ts';
import { Icon } from '../../../look/Icon.tsx';
import { useWindowDispatch, useWording } from '../../hooks.tsx';
import type { DialogProps } from '../dialogViews.tsx';
import { Modal } from '../Modal.tsx';
import { ModalButtons } from '../ModalButtons.tsx';
import type { FileDialogMode, FileDialogRequest } from './chooseFiles.ts';
import { FileList, type EntryPress } from './FileList.tsx';
import { chooseEntry, getShownEntries } from './folderEntries.ts';
import { followTyped, readFolder, type Folder, type Outcome } from './folderRequests.ts';
import { FolderTools } from './FolderTools.tsx';
import { dropRepeatedExtension } from './paths.ts';
import { Places } from './Places.tsx';
import './files.css';

const titles: Readonly<Record<FileDialogMode, TextKey>> = {
  file: 'FILE_DIALOG___OPEN_FILE',
  files: 'FILE_DIALOG___OPEN_FILES',
  folder: 'FILE_DIALOG___CHOOSE_FOLDER',
  save: 'FILE_DIALOG___SAVE_FILE',
};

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
  const { mode, filters = [], startFolder, fileName = '' } = request;
  const wording = useWording();
  const dispatch = useWindowDispatch();
  const [folder, setFolder] = useState<Folder>();
  const [text, setText] = useState(fileName);
  const [filter, setFilter] = useState(filters[0]);
  const [active, setActive] = useState(-1);
  const [chosen, setChosen] = useState<readonly string[]>([]);
  const [problem, setProblem] = useState<string>();
  const wanted = useRef('');
  /** Where a range began. Without one, it begins at the active entry. */
  const anchor = useRef<number>(undefined);

  const isPath = /[/\\]|^~/.test(text);
  const search = mode === 'save' || isPath ? '' : text;
  const shown = folder ? getShownEntries(folder.entries, { mode, filter, search }) : [];
  const activeEntry = shown[active];

  const showFolder = async (path: string) => {
    wanted.current = path;
    const next = await dispatch(readFolder(path));
    // A slow folder must not take the place of one that was opened after it.
    if (wanted.current !== path) return;
    setFolder(next);
    setActive(-1);
    setChosen([]);
    setProblem(undefined);
    // What was typed while the folder was being read is meant for it.
    if (mode !== 'save') setText((present) => (present === text ? '' : present));
  };
  const start = useEffectEvent(() => void showFolder(startFolder));
  useEffect(() => start(), []);

  const follow = (outcome: Outcome) => {
    if (outcome.kind === 'answer') onAnswer(outcome.paths);
    if (outcome.kind === 'folder') void showFolder(outcome.path);
    if (outcome.kind === 'problem') setProblem(outcome.message);
  };

  const openEntry = ({ path, name, isFolder }: FileDescription) => {
    if (isFolder) return void showFolder(path);
    if (mode === 'save') return void followText(name);
    onAnswer([path]);
  };
  const followText = async (typed: string) =>
    follow(await dispatch(followTyped({ text: typed, folder: folder?.path ?? startFolder, mode, filter })));

  const submit = () => {
    if (isPath || (mode === 'save' && text.trim() !== '')) return void followText(text);
    if (chosen.length > 0) return onAnswer(chosen);
    if (activeEntry) return openEntry(activeEntry);
    if (mode === 'folder' && folder && !folder.problem) onAnswer([folder.path]);
  };

  const press = ({ index, how }: EntryPress) => {
    const entry = shown[index];
    const from = (chosen.length > 0 ? anchor.current : undefined) ?? Math.max(0, active);
    anchor.current = how === 'range' ? from : index;
    setActive(index);
    setChosen(chooseEntry({ chosen, shown, from, to: index, how: mode === 'files' ? how : 'only' }));
    if (mode === 'save' && entry && !entry.isFolder) setText(entry.name);
  };

  const pressKey = (event: KeyboardEvent<HTMLInputElement>) => {
    const step = steps[event.key];
    if (step && shown.length > 0) {
      const index = Math.max(0, Math.min(shown.length - 1, active + step));
      press({ index, how: event.shiftKey ? 'range' : 'only' });
      event.preventDefault();
    }
    // With a text in the line, the key selects that first.
    const { selectionStart, selectionEnd } = event.currentTarget;
    const isTextSelected = selectionStart === 0 && selectionEnd === text.length;
    if (mode === 'files' && event.key === 'a' && (event.ctrlKey || event.metaKey) && isTextSelected)
      setChosen(chooseEntry({ chosen, shown, from: 0, to: shown.length - 1, how: 'range' }));
  };

  const isReady =
    mode === 'folder' || isPath || chosen.length > 0 || Boolean(activeEntry) || (mode === 'save' && text.trim() !== '');
  return (
    <Modal
      title={request.title ?? getText(wording, titles[mode])}
      width={820}
      onCancel={onAnswer}
      onSubmit={submit}
      footer={
        <ModalButtons action={request.action ?? getText(wording, actions[mode])} isReady={isReady} onCancel={onAnswer}>
          {chosen.length > 1 && (
            <span className="secondary">
              {getText(wording, 'FILE_DIALOG___FILES_CHOSEN', { count: chosen.length })}
            </span>
          )}
        </ModalButtons>
      }
    >
      <div className="modal-body file-dialog">
        <Places folder={folder?.path} onOpen={(path) => void showFolder(path)} />
        <section className="modal-main">
          <FolderTools folder={folder?.path} onOpen={(path) => void showFolder(path)} />
          <div className="modal-tools">
            <label className="input">
              <Icon name={mode === 'save' ? 'file' : 'search'} />
              <input
                data-autofocus
                role="combobox"
                aria-expanded
                aria-controls="file-list"
                aria-activedescendant={activeEntry && `file-${active}`}
                aria-label={getText(wording, mode === 'save' ? 'FILE_DIALOG___FILE_NAME' : 'FILE_DIALOG___FIND')}
                placeholder={getText(wording, mode === 'save' ? 'FILE_DIALOG___FILE_NAME' : 'FILE_DIALOG___FIND')}
                value={text}
                onKeyDown={pressKey}
                onFocus={({ target }) => target.setSelectionRange(0, lengthWithoutExtension(target.value))}
                onChange={({ target }) => {
                  setText(dropRepeatedExtension(target.value, target.selectionStart));
                  setProblem(undefined);
                  setChosen([]);
                  setActive(mode !== 'save' && target.value !== '' ? 0 : -1);
                }}
              />
            </label>
            {filters.length > 0 && (
              <select
                className="input file-filter"
                aria-label={getText(wording, 'FILE_DIALOG___FILE_TYPE')}
                value={filters.indexOf(filter as (typeof filters)[0])}
                onChange={({ target }) => setFilter(filters[Number(target.value)])}
              >
                {filters.map(({ name }, index) => (
                  <option key={name} value={index}>
                    {name}
                  </option>
                ))}
                {mode !== 'save' && <option value={-1}>{getText(wording, 'FILE_DIALOG___ALL_FILES')}</option>}
              </select>
            )}
          </div>
          {problem && (
            <p className="message" role="alert">
              <Icon name="circleX" />
              {problem}
            </p>
          )}
          <FileList folder={folder} shown={shown} active={active} chosen={chosen} onPress={press} onOpen={openEntry} />
        </section>
      </div>
    </Modal>
  );
};

const steps: Readonly<Record<string, number>> = { ArrowDown: 1, ArrowUp: -1, PageDown: 12, PageUp: -12 };

/** So that typing replaces the name and leaves the extension. */
const lengthWithoutExtension = (name: string): number => (name.includes('.') ? name.lastIndexOf('.') : name.length);
