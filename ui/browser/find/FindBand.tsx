/*
 * Runs the search box of the browser and shows the band that fits the mode: replacing, files or
 * matches. The typed text is kept apart from the text in the store, so the box answers at once
 * while the search may wait or still be running. Typing starts a search through find, directly or
 * after a pause, and each new one stops the one before. Keys that act on matches first bring the
 * search up to date with the box.
 */
import { useCallback, useEffect, useRef, useState, type KeyboardEvent } from 'react';
import { getTargetText } from '../../../config/texts/getText.ts';
import { Icon } from '../../look/Icon.tsx';
import { useWindowDispatch, useWindowState, useWording } from '../../frame/hooks.tsx';
import { focusCentralPage } from '../../frame/panes/paneFocus.tsx';
import type { Thunk } from '../../store/store.ts';
import { getAllRows } from '../shownRows.ts';
import { FilesBand } from './FilesBand.tsx';
import { findInFiles } from './findInFiles.ts';
import { clearSearch, findOnward, findPrevious, largeTree, renameMatch, searchFor } from './findActions.ts';
import { FindOptions } from './FindOptions.tsx';
import { MatchBand } from './MatchBand.tsx';
import { ReplaceBand } from './ReplaceBand.tsx';
import { createSearchExpression } from './searchExpression.ts';

/** In a large tree, searching waits for a pause in typing. */
const pause = 300;

/** Finds objects while a person types. What can be done with the matches appears with them. */
export const FindBand = () => {
  const dispatch = useWindowDispatch();
  const wording = useWording();
  const search = useWindowState(({ navigationPane }) => navigationPane.search);
  const mode = useWindowState(({ navigationPane }) => navigationPane.findMode);
  const requests = useWindowState(({ navigationPane }) => navigationPane.findRequests);
  const isLarge = useWindowState((state) => getAllRows(state).length > largeTree);
  const input = useRef<HTMLInputElement>(null);
  const replacement = useRef<HTMLInputElement>(null);
  // The id of the waiting timer. Clearing 0 or a timer that has already run does nothing.
  const waiting = useRef(0);
  // Replaced for each search, because an aborted controller stays aborted.
  const searching = useRef(new AbortController());
  const [typed, setTyped] = useState(search.text);
  const placeholder = getTargetText(
    wording,
    mode === 'files' ? 'FIND_AND_REPLACE___FIND_IN_FILES_TEXT' : 'FIND_AND_REPLACE___FIND_IN_MODEL',
  );
  // True for a text that isn't blank but gives no search expression. An empty box is never marked
  // as wrong.
  const isWrong = search.text.trim() !== '' && !createSearchExpression(search);

  // Ends both the waiting timer and the running search. It must stay the same function between
  // renders, or the effect below would run again and overwrite what is being typed.
  const stop = useCallback((): void => {
    clearTimeout(waiting.current);
    searching.current.abort();
  }, []);
  // The box follows when the searched text changes elsewhere. The cleanup stops pending work on
  // such a change and when the band disappears.
  useEffect(() => {
    setTyped(search.text);
    return stop;
  }, [search.text, stop]);
  // A counter rather than a flag, so that asking again while the band is open selects the text
  // once more. At 0 nobody has asked yet.
  useEffect(() => {
    if (requests > 0) input.current?.select();
  }, [requests]);

  // Tells whether the search has come through, so that callers can go on from it. The waiting
  // timer is stopped even if the text is already searched for, or it would start a search for an
  // older text.
  const find = async (text: string): Promise<boolean> => {
    stop();
    if (text === search.text) return true;
    searching.current = new AbortController();
    return dispatch(searchFor({ text }, searching.current.signal));
  };
  const type = (text: string): void => {
    setTyped(text);
    stop();
    // Each key restarts the pause: three letters typed 100 ms apart in a large tree give one
    // search, 300 ms after the last.
    if (isLarge) waiting.current = window.setTimeout(() => void find(text), pause);
    else void find(text);
  };
  // Takes the typed text, so Enter doesn't have to wait for the pause. If the search didn't come
  // through, there is no going to a match.
  const findAndGo = async (go: Thunk): Promise<void> => {
    if (await find(typed)) await dispatch(mode === 'files' ? findInFiles : go);
  };
  const leave = (): void => {
    stop();
    // Needed beside clearSearch: if the typed text was never searched for, the text in the store
    // doesn't change and the effect above doesn't empty the box.
    setTyped('');
    dispatch(clearSearch);
    input.current?.focus();
  };
  const pressKey = (event: KeyboardEvent): void => {
    // From an empty search, Escape leads on to the page in front.
    if (event.key === 'Escape' && typed === '' && mode === 'find') focusCentralPage();
    else if (event.key === 'Escape') leave();
    // As in editors, Tab leads from the search to the replacement. The options between the two are reached with Shift.
    else if (event.key === 'Tab' && !event.shiftKey && mode === 'replace') replacement.current?.focus();
    else if (event.key === 'F2' && mode !== 'files') void findAndGo(renameMatch);
    else if (event.key !== 'Enter') return;
    else void findAndGo(event.shiftKey ? findPrevious : findOnward);
    // Reached only by the keys handled above. All others have returned and keep their usual effect
    // in the input.
    event.preventDefault();
  };

  return (
    <search>
      <div className="band">
        <label className="input" aria-invalid={isWrong || undefined}>
          <Icon name="search" />
          <input
            ref={input}
            type="search"
            value={typed}
            placeholder={placeholder}
            aria-label={placeholder}
            aria-invalid={isWrong || undefined}
            spellCheck={false}
            onChange={({ target }) => type(target.value)}
            onKeyDown={pressKey}
          />
          <FindOptions />
        </label>
      </div>
      {mode === 'replace' && <ReplaceBand input={replacement} onFind={() => find(typed)} onLeave={leave} />}
      {mode === 'files' ? <FilesBand onFind={() => find(typed)} /> : search.text.trim() !== '' && <MatchBand />}
      {typed !== search.text && <progress className="thin" aria-label={placeholder} />}
    </search>
  );
};
