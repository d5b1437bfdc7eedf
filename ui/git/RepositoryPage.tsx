/*
 * Chooses between the welcome screen and the open repository, and for the latter draws the menu,
 * the top bar and the current screen. The store's gitContext.screen decides which view is filled
 * in and which row is marked. A row changes that value on a click, which brings the new view with
 * the next render. What the menu offers comes from gitMenu, what can be drawn from gitViews.
 */
import { useEffect } from 'react';
import { getText, findText } from '../../config/texts/getText.ts';
import { Filled } from '../frame/Filled.tsx';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { usePaneKeys } from '../frame/panes/paneFocus.tsx';
import { askRemotes } from './fetchRemotes.ts';
import { gitContextChanged, isRepositoryOpen } from './gitContext.ts';
import { closeReviewScreen } from './pullRequests/review.ts';
import { gitMenu, isRepositoryOnServer, type GitMenuEntry } from './gitMenu.ts';
import { gitViews } from './gitViews.tsx';
import { GitWelcome } from './GitWelcome.tsx';
import { RepositoryTools } from './RepositoryTools.tsx';
import { TopBar } from './TopBar.tsx';
import './repository.css';

/** The open repository, with the list of its screens. Without one, the ways to open one. */
const RepositoryPage = () => (useWindowState(isRepositoryOpen) ? <OpenRepository /> : <GitWelcome />);

export default RepositoryPage;

const OpenRepository = () => {
  const dispatch = useWindowDispatch();
  const screen = useWindowState(({ gitContext }) => gitContext.screen);
  usePaneKeys();
  // Asks for the remotes when the repository page appears. The void keeps the result of dispatch
  // from being returned, as React would take it for a cleanup function.
  useEffect(() => void dispatch(askRemotes), [dispatch]);
  return (
    <main className="repository">
      <nav className="pane repository-menu" aria-label={getText('GIT_CONTEXT_TOP_BAR___REPOSITORY')}>
        <RepositoryTools />
        <div className="scroll">
          {gitMenu.map(({ heading, screens }) => {
            // An entry of the menu without a view is left out, and a section in which none remain
            // loses its heading too. The key of the section is its first shown entry.
            const shown = screens.filter(({ id }) => id in gitViews);
            return (
              shown.length > 0 && (
                <section key={shown[0]?.id}>
                  {heading && <h3>{findText(undefined, heading)}</h3>}
                  {shown.map((entry) => (
                    <MenuRow key={entry.id} entry={entry} isShown={entry.id === screen} />
                  ))}
                </section>
              )
            );
          })}
        </div>
      </nav>
      <div className="pane">
        <TopBar />
        <Filled key={screen} View={gitViews[screen]} />
      </div>
    </main>
  );
};

const MenuRow = ({
  entry: { id, text, count, isOffered, isOnServer },
  isShown,
}: {
  readonly entry: GitMenuEntry;
  readonly isShown: boolean;
}) => {
  const dispatch = useWindowDispatch();
  // An entry without a count gives 0, and 0 draws no number.
  const number = useWindowState((state) => count?.(state) ?? 0);
  // The two conditions differ in effect: an entry that is not offered vanishes, while one that
  // needs a server stays visible but disabled, with the reason.
  const isThere = useWindowState((state) => isOffered?.(state) ?? true);
  const isReachable = useWindowState((state) => !isOnServer || isRepositoryOnServer(state));
  // Comes after all the hooks, because a row may be offered in one render and not in the next.
  if (!isThere) return undefined;
  const whyNot = isReachable
    ? undefined
    : getText('GIT_CONTEXT_CONNECT_TO_PROVIDER_SCREEN___NOT_AVAILABLE_FOR_LOCAL_REPO');
  return (
    // A disabled button gets no pointer events, so the element around it has the reason as its tooltip.
    <div title={whyNot}>
      <button
        type="button"
        className="list-row"
        aria-current={isShown ? 'page' : undefined}
        aria-description={whyNot}
        disabled={!isReachable}
        onClick={() => {
          // From a pull request back to the list that it stands in.
          if (isShown) dispatch(closeReviewScreen);
          // Dispatched for the shown screen as well. There the review is closed first.
          dispatch(gitContextChanged({ screen: id }));
        }}
      >
        <span className="name">{findText(undefined, text)}</span>
        {number !== 0 && <span className="count push">{number}</span>}
      </button>
    </div>
  );
};
