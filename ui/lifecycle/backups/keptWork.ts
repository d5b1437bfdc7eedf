import type { FileDescription } from '../../../common/channels/files.ts';
import type {} from '../../../common/channels/instances.ts';
import { getText } from '../../../config/texts/getText.ts';
import { omit } from '../../../model/objects.ts';
import { joinPath } from '../../frame/dialogs/files/paths.ts';
import { openDialog } from '../../frame/dialogs/dialogs.ts';
import { listEntries } from '../../frame/hook.ts';
import { textEditor } from '../../frame/textEditor/textEditor.ts';
import type { Host, TypedText } from '../../host/host.ts';
import { getNameById } from '../../../modelling/names/getNameById.ts';
import { getNewGuid } from '../../../model/ids.ts';
import { createSlice } from '../../store/slice.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { keptWork, unsavedWork, type KeptWork } from '../hooks.ts';
import { getBackupFolder, isInUse, listBackupFiles } from './backupFiles.ts';

interface KeptFile {
  readonly path: string;
  readonly text: string;
}

declare module '../../store/state.ts' {
  interface WindowState {
    /** By the names of `keptWork`: the files that hold such work now. */
    readonly keptFiles: Readonly<Record<string, KeptFile>>;
  }
}

const { workKept, workDropped } = createSlice(
  'keptFiles',
  {},
  {
    workKept: (files, { name, file }: { readonly name: string; readonly file: KeptFile }) => ({
      ...files,
      [name]: file,
    }),
    workDropped: (files, { name }: { readonly name: string }) => omit(files, [name]),
  },
).actions;

/** A window that closes first removes what it has kept: nobody wants to be shown what they have applied since. */
export const isWorkKept = ({ keptFiles }: WindowState): boolean => Object.keys(keptFiles).length > 0;

/**
 * Keeps what isn't in the model yet beside its backups, in case the application is killed: texts in open dialogs, or
 * the decisions of a comparison.
 */
export const keepWork: Thunk<Promise<void>> = async function keepWorkAction(dispatch, _getState, { host }) {
  const writing = (lastWrites.get(host) ?? Promise.resolve()).then(() => dispatch(writeWork));
  lastWrites.set(
    host,
    writing.catch(() => {}),
  );
  await writing;
};

const lastWrites = new WeakMap<Host, Promise<void>>();
const closing = new WeakSet<Host>();

const writeWork: Thunk<Promise<void>> = async function writeWorkAction(dispatch, getState, { host }) {
  if (closing.has(host)) return;
  for (const { name, read } of listEntries(keptWork)) {
    const work = read(getState(), host);
    const known = getState().keptFiles[name];
    if (work === undefined) {
      await dispatch(dropWork(name));
      continue;
    }
    const instance = await host.main.request('instances:ownName');
    const text = JSON.stringify({ instance, work });
    if (text === known?.text) continue;

    const folder = await dispatch(getBackupFolder());
    const path = known?.path ?? joinPath(folder, `${getNewGuid()}.${name}`, host.start.pathSeparator);
    await host.main.request('files:createFolder', { path: folder, isPrivate: true });
    await host.main.request('files:writeText', { path, text, isPrivate: true, chosen: 'file' });
    dispatch(workKept({ name, file: { path, text } }));
  }
};

const dropWork = (name: string): Thunk<Promise<void>> =>
  async function dropWorkAction(dispatch, getState, { host }) {
    const file = getState().keptFiles[name];
    if (!file) return;
    await host.main.request('files:remove', { path: file.path });
    dispatch(workDropped({ name }));
  };

/**
 * For a window that closes: by now, the person has applied such work, or given it up. That may still be in an open
 * dialog, so nothing is kept from then on.
 */
export const dropKeptWork: Thunk<Promise<void>> = async function dropKeptWorkAction(dispatch, getState, { host }) {
  closing.add(host);
  await lastWrites.get(host);
  for (const name of Object.keys(getState().keptFiles)) await dispatch(dropWork(name));
};

/** What runs that were killed have left under this name, the newest first. */
export const findLeftWork = (
  name: string,
): Thunk<Promise<readonly { readonly file: FileDescription; readonly work: unknown }[]>> =>
  async function findLeftWorkAction(dispatch, _getState, { host }) {
    const found = [];
    for (const file of await dispatch(listBackupFiles(name))) {
      // Another instance that runs may just have removed its own.
      const text = await host.main.request('files:readText', { path: file.path }).catch(() => undefined);
      if (text === undefined) continue;
      const { instance, work } = JSON.parse(text) as { readonly instance: string; readonly work: unknown };
      if (!(await dispatch(isInUse(file, instance)))) found.push({ file, work });
    }
    return found;
  };

export const removeLeftWork = ({ path }: FileDescription): Thunk<Promise<void>> =>
  async function removeLeftWorkAction(_dispatch, _getState, { host }) {
    await host.main.request('files:remove', { path });
  };

/** Texts that the model hasn't taken yet. */
export const typedTexts: KeptWork = {
  name: 'texts',
  read: (state, host) => {
    // The editor of a description doesn't say whose that is.
    const isOfObject = state.dialogs.some((dialog) => dialog.name === textEditor.name);
    const name = isOfObject && getNameById(state.mainModel, state.selection.selectedObject.path.at(-1) ?? '');
    const withName = (typed: TypedText): TypedText =>
      name && !typed.place.includes(name) ? { ...typed, place: `${name}, ${typed.place}` } : typed;
    const typed = (host.readTypedTexts?.() ?? []).map(withName);
    const unsaved = listEntries(unsavedWork).flatMap((work) => work.readTexts?.(state) ?? []);
    // A feature may know already what is in an input.
    const texts = [...typed, ...unsaved.filter(({ text }) => !typed.some((each) => each.text === text))];
    return texts.length > 0 ? texts : undefined;
  },
};

/** Shows what was typed before a crash. Nobody can say where it belongs now, so the person copies it from there. */
export const showLeftTexts: Thunk<Promise<void>> = async function showLeftTextsAction(dispatch) {
  for (const { file, work } of await dispatch(findLeftWork(typedTexts.name))) {
    const texts = work as readonly TypedText[];
    const text = texts.map((typed) => `${typed.place}:\n${typed.text}`).join('\n\n');
    await dispatch(
      openDialog(textEditor, { title: getText('MODAL_WINDOW___TYPED_BEFORE_CRASH'), text, isReadOnly: true }),
    );
    await dispatch(removeLeftWork(file));
  }
};
