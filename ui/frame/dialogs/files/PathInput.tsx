/*
 * Shows chosen paths in a read-only input, with buttons to clear them and to choose others. The
 * paths belong to the owner: each choice goes out through onChange and comes back as a prop. A
 * change of the first path starts a request to the host, whose answer decides on the message below
 * the input.
 */
import { switchOff } from '../../../look/switchedOff.ts';
import { useEffect, useState } from 'react';
import { getTargetText } from '../../../../config/texts/getText.ts';
import { chooseFilesToOpen, chooseFileToOpen, chooseFolder, type FileChoice } from './chooseFiles.ts';
import { Icon } from '../../../look/Icon.tsx';
import { useWindowDispatch, useWording } from '../../hooks.tsx';
import type { Thunk } from '../../../store/store.ts';
import { ToolButton } from '../../../look/ToolButton.tsx';
import { describePaths, showPath, type PathKind } from './pathTexts.ts';

interface PathInputProps {
  readonly id?: string;
  readonly kind: PathKind;
  readonly paths: readonly string[];
  readonly isMultiple?: boolean;
  /** Extensions without a dot: "pem". All files when left out. */
  readonly extensions?: readonly string[];
  /** Tells where the dialog starts. */
  readonly category?: FileChoice['category'];
  readonly isDisabled?: boolean;
  readonly placeholder?: string | undefined;
  /** Says that the path leads nowhere. */
  readonly missingText?: string | undefined;
  /** Takes the place of what is found out about the path. */
  readonly warning?: string;
  readonly onChange: (paths: readonly string[]) => void;
}

/** Files or folders of this computer, chosen in a dialog. Says so when one isn't there any more. */
export const PathInput = ({
  id,
  kind,
  paths,
  isMultiple = false,
  extensions,
  category,
  isDisabled = false,
  placeholder,
  missingText,
  warning,
  onChange,
}: PathInputProps) => {
  const dispatch = useWindowDispatch();
  const wording = useWording();
  const { isMissing, separator } = useFileCheck(paths);
  // Only a single path is written out. With none or several, the input stays empty and its
  // placeholder describes them by their number; the tooltip lists every path.
  const shown = paths.length === 1 ? showPath(paths[0] ?? '', separator) : '';
  const missing =
    isMissing &&
    (missingText ??
      getTargetText(wording, 'FILE_INPUT__NO_SUCH_FILE_WARNING', { entity: kind === 'folder' ? 'directory' : 'file' }));
  // A disabled input doesn't complain about a missing file, but a warning from the owner shows
  // even then.
  const message = warning ?? (isDisabled ? undefined : missing);

  const choose = async () => {
    // The extensions double as the name of the filter: "pem" and "key" give "pem,key". Without
    // extensions there is no filters property at all.
    const choice = { category, ...(extensions && { filters: [{ name: extensions.join(','), extensions }] }) };
    // Only files can be chosen in numbers. For a folder, isMultiple changes nothing here.
    if (kind === 'file' && isMultiple) {
      const chosen = await dispatch(chooseFilesToOpen(choice));
      if (chosen) onChange(chosen);
      return;
    }
    // The folder dialog gets no choice, so category and extensions have no effect on it.
    const chosen = await dispatch(kind === 'folder' ? chooseFolder() : chooseFileToOpen(choice));
    // The new path replaces the old ones and isn't added to them. Without a choice, the paths stay
    // as they were.
    if (chosen) onChange([chosen]);
  };
  return (
    <div className="path-input">
      <span className="values">
        <input
          id={id}
          className="input"
          {...switchOff(isDisabled)}
          readOnly
          value={shown}
          title={paths.join('\n')}
          placeholder={isDisabled ? '' : (placeholder ?? describePaths(wording, kind, paths.length))}
          aria-invalid={Boolean(message)}
        />
        {paths.length > 0 && (
          <ToolButton
            icon="x"
            text={getTargetText(wording, 'TOOLTIPS___DELETE')}
            isDisabled={isDisabled}
            onPress={() => onChange([])}
          />
        )}
        <ToolButton
          icon={kind === 'folder' ? 'folder' : 'file'}
          text={getTargetText(
            wording,
            kind === 'folder' ? 'FILE_DIALOG___CHOOSE_FOLDER' : 'DROP_FILE_AREA__CHOOSE_FILE',
          )}
          isDisabled={isDisabled}
          onPress={() => void choose()}
        />
      </span>
      {message && (
        <p className="message">
          <Icon name="circleX" />
          {message}
        </p>
      )}
    </div>
  );
};

/**
 * Finds out whether the first path exists; further paths aren't looked at. Until the first answer
 * arrives, nothing counts as missing and the separator is "/".
 */
const useFileCheck = (paths: readonly string[]) => {
  const dispatch = useWindowDispatch();
  const [path] = paths;
  const [answer, setAnswer] = useState({ path: '', isMissing: false, separator: '/' });
  useEffect(() => {
    // Each run of the effect has its own flag. When the path changes or the component goes away,
    // the cleanup clears it, so a late answer can't overwrite a newer one.
    let isAwaited = true;
    void dispatch(describePath(path)).then((found) => {
      if (isAwaited) setAnswer({ path: path ?? '', ...found });
    });
    return () => {
      isAwaited = false;
    };
  }, [path, dispatch]);
  // Between a change of path and its answer, the state still describes the old path. Comparing the
  // two keeps a missing "/a" from marking "/b" as missing. The separator is passed on regardless.
  return { ...answer, isMissing: answer.isMissing && answer.path === path };
};

const describePath = (
  path: string | undefined,
): Thunk<Promise<{ readonly isMissing: boolean; readonly separator: string }>> =>
  async function describePathAction(_dispatch, _getState, { host }) {
    // An undefined reply means that nothing is there. No path or an empty one is never missing,
    // and the host isn't asked about it.
    const isMissing = Boolean(path) && (await host.main.request('files:describe', { path: path ?? '' })) === undefined;
    return { isMissing, separator: host.start.pathSeparator };
  };
