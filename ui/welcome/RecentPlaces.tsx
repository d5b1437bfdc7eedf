/*
 * Shows the folders where recent models lie, with the number of models in each, below the list of
 * models. The folders are worked out from the recent files in the store at each drawing, so there
 * is no state of its own to keep in step.
 */
import { getFileName } from '../../common/fileName.ts';
import { getText } from '../../config/texts/getText.ts';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { openProject } from '../lifecycle/opening/openModel.ts';
import { Icon } from '../look/Icon.tsx';
import { listPlaces } from './listPlaces.ts';
import { RepositoryMark } from './RepositoryMark.tsx';
import { showPath } from './truncatePath.ts';

const shownCount = 3;

/** A press on a folder begins to look for a model there. */
export const RecentPlaces = () => {
  const dispatch = useWindowDispatch();
  // Grouped first and cut afterwards, so a count takes in all recent files and not just those of
  // the shown rows. The files /a/x, /b/y and /a/z give /a with 2 and /b with 1.
  const places = listPlaces(useWindowState(({ recent }) => recent.recentFiles)).slice(0, shownCount);
  const versioned = useWindowState(({ gitContext }) => gitContext.recentPlacesVersionedGit);
  // Has to stay below the hooks, which React needs in the same order at each drawing. It also
  // leaves out the connecting line, which would lead to nothing.
  if (places.length === 0) return null;

  return (
    <>
      <svg className="welcome-line-down" width="10" height="34" aria-hidden>
        <g className="relationship">
          <path d="M5,0V34M0,27h10M0,23h10M5,10L0,0M5,10L10,0" />
          <circle cx="5" cy="13.5" r="3.5" />
        </g>
      </svg>
      <section className="box welcome-recent">
        <h2 className="box-header">{getText('WELCOME_PAGE___RESENT_PLACES')}</h2>
        <ul>
          {places.map(({ folder, count }) => (
            <li key={folder}>
              <button
                type="button"
                className="welcome-row"
                title={folder}
                onClick={() => void dispatch(openProject({ startFolder: folder }))}
              >
                <Icon name="folder" />
                <span className="name">
                  {getFileName(folder)}
                  <small>{dispatch(showPath(folder))}</small>
                </span>
                {versioned[folder] && <RepositoryMark />}
                <span className="when">
                  {count === 1 ? getText('WELCOME_PAGE___ONE_MODEL') : getText('WELCOME_PAGE___MODEL_COUNT', { count })}
                </span>
              </button>
            </li>
          ))}
        </ul>
      </section>
    </>
  );
};
