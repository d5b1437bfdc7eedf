/*
 * Lists the recent models on the welcome page, each with its name, place, repository mark and time
 * of change. The rows come from the items of the command openRecentModel, and a press dispatches
 * the item's own run. The list is drawn at once, while the times arrive later, one request for
 * each path, and are kept in a map by path.
 */
import { useEffect, useState } from 'react';
import type {} from '../../common/channels/files.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import { getModelNameOfFile } from '../lifecycle/saving/modelExtension.ts';
import { formatMoment } from '../look/formatMoment.ts';
import { Icon } from '../look/Icon.tsx';
import type { Thunk } from '../store/store.ts';
import { findCommand, type ShownItem } from '../frame/commands/commands.ts';
import { useWindowDispatch, useWindowState, useWording } from '../frame/hooks.tsx';
import { RepositoryMark, useVersionedFiles } from './RepositoryMark.tsx';
import { showPath } from './truncatePath.ts';

const shownCount = 6;

/** The models that were open last. The one on top is what most people want first, so the keyboard starts there. */
export const RecentModels = () => {
  const dispatch = useWindowDispatch();
  const wording = useWording();
  // The selector makes a new array at each call, so the lists are compared by content. The effect
  // below depends on models and would otherwise ask for the times again without need. A command
  // that isn't registered gives an empty list.
  const models = useWindowState(
    (state) => findCommand('openRecentModel')?.getItems?.(state).slice(0, shownCount) ?? [],
    isSameList,
  );
  const versioned = useVersionedFiles();
  const [moments, setMoments] = useState<ReadonlyMap<string, number>>(new Map());
  useEffect(() => {
    // Belongs to this run of the effect alone. The cleanup sets it to false, so an answer that
    // comes after the list has changed or the page has closed is dropped.
    let isLast = true;
    const show = async (path: string) => {
      const changedAt = await dispatch(findMoment(path));
      // Answers come in any order, so each one builds on the newest map. It has to be a copy,
      // because React takes the same Map object for no change.
      if (isLast && changedAt !== undefined) setMoments((known) => new Map(known).set(path, changedAt));
    };
    // Each on its own: the disk of one may take long to answer, or never do.
    for (const { path } of models) if (path !== undefined) void show(path);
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
          // Stays undefined for an item without a path, and until the answer for its path has
          // come; the row then shows no time.
          const changedAt = item.path === undefined ? undefined : moments.get(item.path);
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
                  <small>{item.place ?? (item.path && dispatch(showPath(item.path)))}</small>
                </span>
                {(item.path === undefined || versioned[item.path]) && <RepositoryMark />}
                {changedAt !== undefined && <span className="when">{formatMoment(changedAt)}</span>}
              </button>
            </li>
          );
        })}
      </ul>
    </section>
  );
};

/** When the file was changed last. Undefined if it is gone, or its disk isn't there. */
const findMoment = (path: string): Thunk<Promise<number | undefined>> =>
  async function findMomentAction(_dispatch, _getState, { host }) {
    return (await host.main.request('files:describe', { path }))?.changedAt;
  };

/**
 * The lengths have to be compared as well: every accepts an empty left list against any right one,
 * and a left list that is only the beginning of the right.
 */
const isSameList = (left: readonly ShownItem[], right: readonly ShownItem[]): boolean =>
  left.length === right.length &&
  left.every(({ id, text }, index) => id === right[index]?.id && text === right[index]?.text);
