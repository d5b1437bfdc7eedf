/*
 * Holds the state of the file dialog and turns typing, keys and presses into an answer. A folder
 * is read on mount and whenever one is opened; its entries, narrowed by mode, filter and typed
 * text, give the shown list, and the active entry is an index into that list. Submitting answers
 * with entries directly or sends the text through checkTyped, whose outcome is an answer, another
 * folder or a problem to show. Typing and a newly read folder both reset the choice, as indexes
 * into the former list mean nothing then.
 */
import { useEffect, useEffectEvent, useRef, useState, type KeyboardEvent } from 'react';
import type { FileDescription } from '../../../../common/channels/files.ts';
import { useWindowDispatch } from '../../hooks.tsx';
import type { DialogProps } from '../dialogViews.tsx';
import type { FileDialogRequest } from './chooseFiles.ts';
import type { EntryPress } from './EntryList.tsx';
import { chooseEntry, getShownEntries } from './folderEntries.ts';
import { checkTyped, readFolder, type Folder, type Outcome } from './folderRequests.ts';
import { dropRepeatedExtension, withUsualExtension } from './paths.ts';

/** What the file dialog shows and what is chosen in it, and what typing, keys and presses do to that. */
export const useFileChoice = ({ request, onAnswer }: DialogProps<FileDialogRequest, readonly string[]>) => {
  const { mode, filters = [], startFolder, fileName = '', takesExisting, takesNew } = request;
  const dispatch = useWindowDispatch();
  const [folder, setFolder] = useState<Folder>();
  const [text, setText] = useState(fileName && withUsualExtension(fileName, filters[0]?.extensions[0]));
  const [filter, setFilter] = useState(filters[0]);
  /** The entry that a person has moved to. */
  const [moved, setMoved] = useState<number>();
  const [chosen, setChosen] = useState<readonly string[]>([]);
  const [problem, setProblem] = useState<string>();
  // The folder asked for last. As a ref, it is current even in calls that began in an earlier
  // render.
  const wanted = useRef('');
  /** Where a range began. Without one, it begins at the active entry. */
  const anchor = useRef<number>(undefined);

  const isPath = looksLikePath(text);
  // A name to save or a path doesn't narrow the list.
  const search = mode === 'save' || isPath ? '' : text;
  const shown = folder ? getShownEntries(folder.entries, { mode, filter, search }) : [];
  // If several entries fit a typed name, the first is active.
  const active = moved ?? (search === '' ? -1 : 0);
  const activeEntry = shown[active];

  // The text seen here is that of the render which made the call. If "sto" was in the line then
  // and still is, it is cleared; if it was typed during the wait, it stays.
  const showFolder = async (path: string) => {
    wanted.current = path;
    const next = await dispatch(readFolder(path));
    // A slow folder must not take the place of one that was opened after it.
    if (wanted.current !== path) return;
    setFolder(next);
    setMoved(undefined);
    setChosen([]);
    setProblem(undefined);
    // What was typed while the folder was being read is meant for it.
    if (mode !== 'save') setText((present) => (present === text ? '' : present));
  };
  // Runs once, on mount: a later change of startFolder doesn't read another folder.
  const start = useEffectEvent(() => void showFolder(startFolder));
  useEffect(() => start(), []);

  const applyOutcome = (outcome: Outcome) => {
    if (outcome.kind === 'answer') onAnswer(outcome.paths);
    if (outcome.kind === 'folder') void showFolder(outcome.path);
    if (outcome.kind === 'problem') setProblem(outcome.message);
  };

  const openEntry = ({ path, name, isFolder }: FileDescription) => {
    if (isFolder) return void showFolder(path);
    // A pressed file's name takes the same way as a typed one, so checkTyped also gets
    // takesExisting and takesNew for it.
    if (mode === 'save') return void submitText(name);
    onAnswer([path]);
  };
  const submitText = async (typed: string) =>
    applyOutcome(
      await dispatch(
        checkTyped({ text: typed, folder: folder?.path ?? startFolder, mode, filter, takesExisting, takesNew }),
      ),
    );

  // The order matters. A typed path, or a name in save mode, goes before chosen entries, and those
  // before the active one. Text that fits no entry is submitted if takesNew is set.
  const submit = () => {
    if (isPath || (mode === 'save' && text.trim() !== '')) return void submitText(text);
    if (chosen.length > 0) return onAnswer(chosen);
    if (activeEntry) return openEntry(activeEntry);
    if (takesNew && text.trim() !== '') return void submitText(text);
    // With an empty line and nothing chosen or moved to, this answers with the open folder itself.
    if (mode === 'folder' && folder && !folder.problem) onAnswer([folder.path]);
  };

  const press = ({ index, how }: EntryPress) => {
    const entry = shown[index];
    // The anchor counts only while something is chosen, so one left from before typing is ignored.
    // After a plain press on 2, a range to 5 and then one to 3 both begin at 2.
    const from = (chosen.length > 0 ? anchor.current : undefined) ?? Math.max(0, active);
    anchor.current = how === 'range' ? from : index;
    setMoved(index);
    setChosen(chooseEntry({ chosen, shown, from, to: index, how: mode === 'files' ? how : 'only' }));
    if (mode === 'save' && entry && !entry.isFolder) setText(entry.name);
  };

  const pressKey = (event: KeyboardEvent<HTMLInputElement>) => {
    const step = steps[event.key];
    if (step && shown.length > 0) {
      // Stays within the list: from -1, ArrowDown and ArrowUp both lead to 0; from 3 of 10
      // entries, PageDown leads to 9.
      const index = Math.max(0, Math.min(shown.length - 1, active + step));
      press({ index, how: event.shiftKey ? 'range' : 'only' });
      event.preventDefault();
    }
    // With a text in the line, the key selects that first.
    const { selectionStart, selectionEnd } = event.currentTarget;
    // An empty line counts as selected, since both ends are 0, so the key chooses the entries at
    // once.
    const isTextSelected = selectionStart === 0 && selectionEnd === text.length;
    if (mode === 'files' && event.key === 'a' && (event.ctrlKey || event.metaKey) && isTextSelected)
      setChosen(chooseEntry({ chosen, shown, from: 0, to: shown.length - 1, how: 'range' }));
  };

  const type = ({ value, selectionStart }: HTMLInputElement) => {
    setText(dropRepeatedExtension(value, selectionStart));
    setProblem(undefined);
    setChosen([]);
    setMoved(undefined);
  };

  const isReady =
    mode === 'folder' || isPath || chosen.length > 0 || Boolean(activeEntry) || (mode === 'save' && text.trim() !== '');
  return {
    line: { text, type, pressKey, activeId: activeEntry && `file-${active}` },
    list: { folder, shown, active, chosen, onPress: press, onOpen: openEntry },
    place: { folder: folder?.path, onOpen: (path: string) => void showFolder(path) },
    filter,
    setFilter,
    problem,
    isReady,
    submit,
  };
};

/**
 * A slash of either kind anywhere makes it a path, a tilde only at the start.
 */
const looksLikePath = (text: string): boolean => /[/\\]|^~/.test(text);

const steps: Readonly<Record<string, number>> = { ArrowDown: 1, ArrowUp: -1, PageDown: 12, PageUp: -12 };
