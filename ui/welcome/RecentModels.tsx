import { useEffect, useState } from 'react';
import type { FileDescription } from '../../common/channels/files.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import { shortenHome } from '../frame/dialogs/files/paths.ts';
import { getModelNameOfFile } from '../lifecycle/saving/modelExtension.ts';
import { formatMoment } from '../look/formatMoment.ts';
import { Icon } from '../look/Icon.tsx';
import type { Thunk } from '../store/store.ts';
import { findCommand, type ShownItem } from '../frame/commands/commands.ts';
import { useWindowDispatch, useWindowState, useWording } from '../frame/hooks.tsx';
import { RepositoryMark, useVersionedFiles } from './RepositoryMark.tsx';
import { truncatePath } from './truncatePath.ts';

const shownCount = 6;

/** The models that were open last. The one on top is what most people want first, so the keyboard starts there. */
export const RecentModels = () => {
  const dispatch = useWindowDispatch();
  const wording = useWording();
  const models = useWindowState(
    (state) => findCommand('openRecentModel')?.getItems?.(state).slice(0, shownCount) ?? [],
    isSameList,
  );
  const versioned = useVersionedFiles();
  const [files, setFiles] = useState<ReadonlyMap<string, ShownFile>>(new Map());
  useEffect(() => {
    let isLast = true;
    void dispatch(describeFiles(models)).then((described) => isLast && setFiles(described));
    return () => {
      isLast = false;
    };
  }, [dispatch, models]);

  return (
    <section className="box welcome-recent">
      <h2 className="box-header">{getTargetText(wording, 'WELCOME_PAGE___RECENT_MODELS')}</h2>
      {models.length === 0 && (
        <p className="welcome-empty">{getTargetText(wording, 'WELCOME_PAGE___NO_RECENT_MODELS')}</p>
      )}
      <ul>
        {models.map((item, index) => {
          const file = item.path === undefined ? undefined : files.get(item.path);
          return (
            <li key={item.id}>
              <button
                type="button"
                className="welcome-row"
                autoFocus={index === 0}
                title={item.path ?? item.id}
                onClick={() => item.run && dispatch(item.run)}
              >
                <Icon name="layers" />
                <span className="name">
                  {getModelNameOfFile(item.text) || item.text}
                  <small>{item.place ?? file?.place}</small>
                </span>
                {(item.path === undefined || versioned[item.path]) && <RepositoryMark />}
                {file?.changedAt !== undefined && <span className="when">{formatMoment(file.changedAt)}</span>}
              </button>
            </li>
          );
        })}
      </ul>
    </section>
  );
};

interface ShownFile {
  readonly place: string;
  /** Absent where the file is gone, or its disk isn't there. */
  readonly changedAt?: FileDescription['changedAt'] | undefined;
}

const describeFiles = (models: readonly ShownItem[]): Thunk<Promise<ReadonlyMap<string, ShownFile>>> =>
  async function describeFilesAction(_dispatch, _getState, { host }) {
    const describe = async (path: string): Promise<readonly [string, ShownFile]> => {
      const file = await host.main.request('files:describe', { path });
      return [path, { place: truncatePath(shortenHome(path, host.start.homeFolder)), changedAt: file?.changedAt }];
    };
    return new Map(await Promise.all(models.flatMap(({ path }) => path ?? []).map(describe)));
  };

const isSameList = (left: readonly ShownItem[], right: readonly ShownItem[]): boolean =>
  left.length === right.length &&
  left.every(({ id, text }, index) => id === right[index]?.id && text === right[index]?.text);
