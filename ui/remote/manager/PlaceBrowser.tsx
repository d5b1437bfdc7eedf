/*
 * Browses what an account reaches at a provider, from groups and repositories down to folders and
 * files, with search, branch choice and keyboard control. The parent owns the place: trail and
 * branch choice report a new one through `onGo`, opened entries go to `onOpen`, and the view
 * follows the props. State is split by how long it has to live. The outer component counts
 * reloads, the middle one keeps branches and the file filter for a repository, and the inner list
 * starts afresh at each place.
 */
import { useEffect, useEffectEvent, useLayoutEffect, useState, type KeyboardEvent, type ReactNode } from 'react';
import { getText, type TextKey } from '../../../config/texts/getText.ts';
import { titleOfProvider } from '../../../config/texts/providerWording.ts';
import { EntryList, type ListedEntry } from '../../frame/dialogs/files/EntryList.tsx';
import { FolderTrail, type TrailStep } from '../../frame/dialogs/files/FolderTrail.tsx';
import { useWindowDispatch } from '../../frame/hooks.tsx';
import { Check } from '../../look/Check.tsx';
import { Icon, type IconName } from '../../look/Icon.tsx';
import { ToolButton } from '../../look/ToolButton.tsx';
import type { ProviderAccount } from '../../providers/accounts.ts';
import { describeServer } from '../../providers/connectionForm.ts';
import { showGitProviderConnectionsModal } from '../../providers/connectionsDialog.ts';
import { isConnectionFailure } from '../../providers/providerFailures.ts';
import { isMissing } from '../remoteFiles.ts';
import { BranchChoice, useBranches } from './BranchChoice.tsx';
import { getLevel, groupings, listPlace, type PlaceEntry, type PlaceLevel, type RemotePlace } from './remotePlace.ts';
import { useRemoteList } from './useRemoteList.tsx';

interface PlaceBrowserProps {
  readonly account: ProviderAccount;
  readonly place: RemotePlace;
  readonly chosen: PlaceEntry | undefined;
  /** Whether a file can be chosen. All others are only shown if the person wants to see them. */
  readonly isSelectable: (name: string) => boolean;
  readonly onGo: (place: RemotePlace) => void;
  /** `isFound` when nobody has pointed at it: it is the first that fits what is being typed. */
  readonly onChoose: (entry: PlaceEntry | undefined, isFound?: boolean) => void;
  readonly onOpen: (entry: PlaceEntry) => void;
  readonly onAddFolder?: (() => void) | undefined;
  /** The person is to type the name of a file elsewhere, and not to look for one. */
  readonly hasNameLine?: boolean;
}

/** The repositories that an account reaches, and their folders. */
export const PlaceBrowser = (props: PlaceBrowserProps) => {
  const { account, place, onGo, onAddFolder } = props;
  const dispatch = useWindowDispatch();
  const [reloads, setReloads] = useState(0);
  const editConnection = async () => {
    const request = { selectedConnectionId: account.id, isForOne: true };
    // Only a dialog that ends with an account causes a reload, so cancelling keeps the loaded
    // lists.
    if (await dispatch(showGitProviderConnectionsModal(request))) setReloads(reloads + 1);
  };
  // A new key mounts the view again, which drops all loaded lists and requests them anew; counting
  // `reloads` up is therefore enough to refresh. Folders and branch are left out on purpose: with
  // them, each step into a folder would load the branches again and reset the filter.
  const key = JSON.stringify([account.id, place.group, place.repository, reloads]);
  return (
    <>
      <div className="folder-tools">
        <FolderTrail steps={listSteps(account, place).map((step) => ({ ...step, onPress: () => onGo(step.place) }))} />
        <ToolButton
          icon="refreshCw"
          className="tool push"
          text={getText('SYNC_REMOTE_CHANGES__REFRESH')}
          onPress={() => setReloads(reloads + 1)}
        />
        {onAddFolder && (
          <ToolButton
            icon="folderPlus"
            text={getText('SAVE_TO_REMOTE_REPOSITORY__CREATE_FOLDER')}
            onPress={onAddFolder}
          />
        )}
      </div>
      {place.folders.at(-1)?.isNew ? (
        <NewFolder />
      ) : (
        <RepositoryView key={key} {...props} onEditConnection={() => void editConnection()} />
      )}
    </>
  );
};

/**
 * Takes the place of the list while the last folder is still marked as new, since the provider has
 * nothing to list for it.
 */
const NewFolder = () => (
  <p className="placeholder">
    {getText('DATA_SOURCE_MANAGER__MODAL_REPOSITORY_DIRECTORY_NEW_LINE_1')}
    <br />
    {getText('DATA_SOURCE_MANAGER__MODAL_REPOSITORY_DIRECTORY_NEW_LINE_2')}
  </p>
);

/** Each step leads back to what was shown there. */
const listSteps = (
  account: ProviderAccount,
  place: RemotePlace,
): readonly (Omit<TrailStep, 'onPress'> & { readonly place: RemotePlace })[] => {
  const { group, repository, folders } = place;
  // With group "g", repository "r" and folders "a" and "b" there are five steps. Pressing "a"
  // leads to the folders ["a"] and, like the repository step, keeps the branch, because the rest
  // of the place is copied. The group step is built from scratch and so drops repository and
  // branch.
  return [
    { key: 'account', name: describeServer(account), place: { folders: [] } },
    ...(group ? [{ key: 'group', name: group.name, place: { group, folders: [] } }] : []),
    ...(repository ? [{ key: 'repository', name: repository.name, place: { ...place, folders: [] } }] : []),
    ...folders.map(({ name }, index) => ({
      key: String(index),
      name,
      place: { ...place, folders: folders.slice(0, index + 1) },
    })),
  ];
};

interface RepositoryViewProps extends PlaceBrowserProps {
  readonly onEditConnection: () => void;
}

/** Stays while the person goes from folder to folder. */
const RepositoryView = (props: RepositoryViewProps) => {
  const { account, place, onGo } = props;
  const branches = useBranches(account, place);
  const [showsAll, setShowsAll] = useState(false);
  // A repository has been entered, but no branch is settled yet.
  const isBranchOpen = place.repository !== undefined && place.branchName === undefined;
  // The first branch that the provider lists is taken as the usual one. Once a branch is set this
  // is undefined again, so the effect below doesn't choose twice.
  const usual = isBranchOpen ? branches.entries[0]?.name : undefined;
  // As an effect event it sees the latest place and `onGo`, while the effect itself depends on the
  // branch name alone.
  const goToUsual = useEffectEvent(() => onGo({ ...place, branchName: usual }));
  useEffect(() => {
    if (usual !== undefined) goToUsual();
  }, [usual]);

  // Holds the list back until a branch is settled, or it would ask for files without one and then
  // be replaced at once. If loading ends without any branch, the list is shown after all and
  // presents what the provider answers. Its key contains the whole place, so the search text is
  // emptied with every move.
  return isBranchOpen && (branches.isLoading || usual !== undefined) ? (
    <Empty place={place} isLoading isFiltered={false} />
  ) : (
    <PlaceList key={JSON.stringify(place)} {...props} {...{ branches, showsAll, setShowsAll }} />
  );
};

interface PlaceListProps extends RepositoryViewProps {
  readonly branches: ReturnType<typeof useBranches>;
  /**
   * Kept by the parent, because this list is mounted anew for each place and would forget the
   * setting.
   */
  readonly showsAll: boolean;
  readonly setShowsAll: (showsAll: boolean) => void;
}

const PlaceList = (props: PlaceListProps) => {
  const { account, place, chosen, isSelectable, onGo, onChoose, onOpen, hasNameLine = false } = props;
  const { branches, showsAll, setShowsAll, onEditConnection } = props;
  const [search, setSearch] = useState('');
  const list = useRemoteList((request) => listPlace({ account, place, ...request }), search);
  const level = getLevel(account.provider, place);
  // The filter applies to files only. Entries that lead somewhere stay, or the person couldn't
  // reach fitting files deeper down.
  const entries = showsAll
    ? list.entries
    : list.entries.filter(({ place: leadsTo, name }) => leadsTo !== undefined || isSelectable(name));
  // Not every provider searches a folder: what a person looks for may be further on.
  const isNotYetFound = entries.length === 0 && !list.isLoading && list.failure === undefined;
  const loadMoreEntries = useEffectEvent(() => list.loadMore?.());
  useEffect(() => {
    // Loading turns the flag off, so a page that again brings nothing to show turns it back on and
    // the next one is requested. This goes on until an entry fits, a request fails or there is no
    // `loadMore` left.
    if (isNotYetFound) loadMoreEntries();
  }, [isNotYetFound]);

  // Compared by key, since a reloaded list holds new objects for the same entries. The result is
  // -1 when nothing is chosen or the filters hide the chosen entry.
  const active = chosen ? entries.findIndex(({ key }) => key === chosen.key) : -1;
  const choose = (index: number, isFound = false) => {
    // Keeps the index inside the list: with 5 entries and the fourth active, PageDown asks for 3 +
    // 12 = 15 and gets 4, the last. In an empty list the index becomes 0, which yields undefined
    // and so clears the choice.
    const entry = entries[Math.max(0, Math.min(index, entries.length - 1))];
    onChoose(entry && (entry.place || isSelectable(entry.name)) ? entry : undefined, isFound);
  };
  // Undefined without a search text, so that merely looking into a folder chooses nothing.
  const found = search === '' ? undefined : entries[0]?.key;
  const chooseFound = useEffectEvent(() => choose(0, true));
  // At once: Enter may come right behind the last letter.
  useLayoutEffect(() => {
    // The search text has to be a dependency too. Each letter typed clears the choice, and if the
    // first entry stays the same, `found` alone wouldn't change and nothing would be chosen again.
    if (found !== undefined) chooseFound();
  }, [found, search]);
  const pressKey = (event: KeyboardEvent) => {
    // Enter would submit the dialog, with something else than what is being looked for.
    if (event.key === 'Enter' && !chosen) event.preventDefault();
    const step = steps[event.key];
    if (!step || entries.length === 0) return;
    // Keeps the arrow keys from moving the cursor in the search line.
    event.preventDefault();
    // With nothing active the index is -1, so ArrowDown leads to 0; ArrowUp leads to -2, which is
    // also raised to 0.
    choose(active + step);
  };
  const names = getNames(account, level);
  const prompt = getText(names.prompt);

  return (
    <>
      <div className="modal-tools">
        <label className="input">
          <Icon name="search" />
          <input
            data-autofocus={!hasNameLine || undefined}
            autoFocus={!hasNameLine}
            role="combobox"
            aria-expanded
            aria-controls="file-list"
            aria-activedescendant={active < 0 ? undefined : `file-${active}`}
            aria-label={prompt}
            placeholder={prompt}
            value={search}
            onKeyDown={pressKey}
            onChange={({ target }) => {
              setSearch(target.value);
              // Drops the choice made for the previous text, so that submitting can't open an
              // entry that no longer fits. The layout effect then chooses the first match.
              onChoose(undefined);
            }}
          />
        </label>
        {place.repository && <BranchChoice branches={branches} place={place} onGo={onGo} />}
        {level === 'folder' && (
          <Check
            label={getText('DATA_SOURCE_MANAGER__MODAL_SHOW_ONLY_SELECTABLE')}
            value={!showsAll}
            onChange={(isChosen) => setShowsAll(!isChosen)}
          />
        )}
      </div>
      <EntryList
        label={getText(names.title)}
        count={entries.length}
        getEntry={(index) => toListed(entries[index] as PlaceEntry, level, isSelectable)}
        active={active}
        place={place}
        placeholder={
          <Empty
            {...list}
            place={place}
            isFiltered={search !== '' || entries.length < list.entries.length}
            onEditConnection={onEditConnection}
          >
            <button
              type="button"
              className="button"
              onClick={() => {
                // Either the search or the file filter may have emptied the list, so both are
                // taken away.
                setSearch('');
                setShowsAll(true);
              }}
            >
              {getText('DATA_SOURCE_MANAGER__MODAL_CLEAR_ALL_FILTERS')}
            </button>
          </Empty>
        }
        onPress={({ index }) => choose(index)}
        onOpen={(index) => onOpen(entries[index] as PlaceEntry)}
      >
        {list.loadMore && entries.length > 0 && (
          <button type="button" className="list-row file-row" disabled={list.isLoading} onClick={list.loadMore}>
            {getText('DATA_SOURCE_MANAGER__MODAL_PAGINATION_LOAD_MORE')}
          </button>
        )}
      </EntryList>
      {entries.length > 0 && list.failure !== undefined && (
        <p className="message list-note" role="alert">
          <Icon name="circleX" />
          {describeFailure(list.failure)}
        </p>
      )}
      {list.elementsLimitation !== undefined && (
        <p className="secondary list-note">
          {getText('DATA_SOURCE_MANAGER__MODAL_NO_PAGINATION_WARNING', {
            apiProviderName: titleOfProvider(account.provider),
            elementsLimitation: list.elementsLimitation,
          })}
        </p>
      )}
    </>
  );
};

/**
 * How far each key moves the choice, in rows. Other keys yield undefined despite the type, which
 * is why `pressKey` tests the step.
 */
const steps: Readonly<Record<string, number>> = { ArrowDown: 1, ArrowUp: -1, PageDown: 12, PageUp: -12 };

/** What the list is called, and the line that finds one of its entries. */
const getNames = ({ provider }: ProviderAccount, level: PlaceLevel): Readonly<Record<'title' | 'prompt', TextKey>> => {
  const prompt = 'DATA_SOURCE_MANAGER__SEARCH_FILES_PLACEHOLDER';
  if (level === 'folder') return { title: prompt, prompt };
  // Only the level of groups has wording that depends on the provider. If there is none for it,
  // the wording for repositories is used.
  const grouping = level === 'groups' ? groupings[provider] : undefined;
  return (
    grouping ?? {
      title: 'DATA_SOURCE_MANAGER__MODAL_REPOSITORIES',
      prompt: 'DATA_SOURCE_MANAGER__SEARCH_REPOSITORIES_PLACEHOLDER',
    }
  );
};

const toListed = (
  { key, name, detail, place }: PlaceEntry,
  level: PlaceLevel,
  isSelectable: (name: string) => boolean,
): ListedEntry => {
  const icons: Readonly<Record<PlaceLevel, IconName>> = {
    groups: 'layoutGrid',
    repositories: 'layers',
    folder: 'folder',
  };
  // The level tells what kind of thing an entry with a place is: at "groups" it gets the icon of a
  // group, at "folder" that of a folder. Entries without a place are files, and those that can't
  // be chosen are disabled.
  return { key, name, detail, icon: place ? icons[level] : 'file', isDisabled: !place && !isSelectable(name) };
};

/**
 * Anything but a missing file is shown with its own message, so failures are expected to be
 * errors.
 */
const describeFailure = (failure: unknown): string =>
  isMissing(failure) ? getText('DATA_SOURCE_MANAGER__ERROR_NOT_FOUND') : (failure as Error).message;

interface EmptyProps {
  readonly place: RemotePlace;
  readonly isLoading: boolean;
  readonly failure?: unknown;
  readonly isFiltered: boolean;
  readonly onEditConnection?: () => void;
  /** What takes the filters away. */
  readonly children?: ReactNode;
}

/**
 * The order of the checks decides what the person reads. Loading comes before all else, a real
 * failure before any talk of emptiness, and filters before "empty", so that a repository isn't
 * called empty while its files are only hidden.
 */
const Empty = ({ place, isLoading, failure, isFiltered, onEditConnection, children }: EmptyProps) => {
  if (isLoading) return <p className="placeholder">{getText('MODEL_SHARE_MANAGER__LOADING_MESSAGE')}</p>;
  const isInFolder = place.folders.length > 0;
  // Providers answer so for a folder that a branch lacks, and for a repository that has no branch yet.
  const isEmpty = place.repository && isMissing(failure);
  if (failure && !isEmpty) {
    return (
      <div className="placeholder">
        {describeFailure(failure)}
        {isConnectionFailure(failure) && (
          <button type="button" className="button" onClick={onEditConnection}>
            {getText('DATA_SOURCE_MANAGER__MODAL_EDIT_CONNECTION_SETTINGS')}
          </button>
        )}
      </div>
    );
  }
  // Within a folder, a missing answer means that this branch lacks the folder. At the root of a
  // repository it falls through to the texts for no results or an empty repository.
  if (isEmpty && isInFolder) {
    return (
      <p className="placeholder">
        {getText('DATA_SOURCE_MANAGER__MODAL_REPOSITORY_DIRECTORY_NOT_FOUND_LINE_1')}
        <br />
        {getText('DATA_SOURCE_MANAGER__MODAL_REPOSITORY_DIRECTORY_NOT_FOUND_LINE_2')}
      </p>
    );
  }
  if (isFiltered) {
    return (
      <div className="placeholder">
        {getText('DATA_SOURCE_MANAGER__MODAL_RESULT_NO_FOUND')}
        {children}
      </div>
    );
  }
  return (
    <p className="placeholder">
      {getText(
        place.repository
          ? 'DATA_SOURCE_MANAGER__MODAL_THIS_REPOSITORY_IS_EMPTY'
          : 'DATA_SOURCE_MANAGER__MODAL_RESULT_NO_FOUND',
      )}
    </p>
  );
};
